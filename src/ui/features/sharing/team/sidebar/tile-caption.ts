// The look of the words below a tile.
export const TILE_CAPTION = 'wrap-anywhere mt-1 line-clamp-2 text-center text-[10.5px] leading-[13px] text-muted';
