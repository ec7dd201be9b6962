// Which rows of a long list to draw, and where it must stand so that what the reader looks at stays where it is. Rows have
// different heights, known only once they are drawn. This engine knows no screen; use-virtual-list.ts connects it.

/** As far as the scrolling element is needed here. */
export type ScrollBox = { scrollTop: number; readonly scrollHeight: number; readonly clientHeight: number };

export type RowMeasure = {
  readonly key: string;
  readonly height: number;
  /** How far below the row's top its text begins. What stands above the text, such as a name, may come and go. */
  readonly lead: number;
};

export type ListInput<Item> = {
  readonly items: readonly Item[];
  /** Unique among the items. */
  readonly keyOf: (item: Item) => string;
  readonly estimate: (item: Item) => number;
  /** False for rows that do not stay with their neighbours, such as the mark for older messages. */
  readonly canAnchor?: (item: Item) => boolean;
  /** Whether the list may stick to its end at all. */
  readonly stickMode: boolean;
  /** The row to open at, once. */
  readonly anchorOnce?: string | null;
  /** A row that new ones at the end do not push out of sight. */
  readonly holdKey?: string | null;
};

const FIRST_VIEWPORT = 800;
const STICK_WITHIN = 48;
/** How far below the top edge a row stands that the list opens at. */
export const OPENING_GAP = 12;
const ROWS_AHEAD = 4;

export class VirtualList<Item> {
  #stickMode = false;
  /** The reader wants to be at the end. Holds once the list may stick to it. */
  #wantsEnd: boolean;
  #heights = new Map<string, number>();
  #leads = new Map<string, number>();
  /** The top of each row, and at the end the height of all. */
  #offsets = new Float64Array(1);
  #keys: string[] = [];
  #index = new Map<string, number>();
  #items: readonly Item[] = [];
  #estimate: (item: Item) => number = () => 0;
  #canAnchor: (item: Item) => boolean = () => true;
  #anchorKey: string | null = null;
  /** How far the top edge stands below the anchor's text; less than 0 when the text is in view. */
  #anchorDelta = 0;
  #top = 0;
  /** The position that this wrote last, until its scroll event arrives. */
  #written = -1;
  #viewport = FIRST_VIEWPORT;
  #anchoredOnce = false;
  #start = 0;
  #end = 0;

  constructor(opensAtEnd: boolean) {
    this.#wantsEnd = opensAtEnd;
  }

  get count() {
    return this.#items.length;
  }
  get total() {
    return this.#offsets[this.count]!;
  }
  get start() {
    return this.#start;
  }
  get end() {
    return this.#end;
  }
  get topPad() {
    return this.#offsets[this.#start]!;
  }
  get bottomPad() {
    return Math.max(0, this.total - this.#offsets[this.#end]!);
  }
  get isAtBottom() {
    return this.#wantsEnd && this.#stickMode;
  }
  get viewportHeight() {
    return this.#viewport;
  }
  keyAt = (index: number) => this.#keys[index];
  itemAt = (index: number) => this.#items[index];
  indexOfKey = (key: string) => this.#index.get(key);
  offsetOf = (key: string) => {
    const index = this.#index.get(key);
    return index === undefined ? undefined : this.#offsets[index];
  };

  sync({ items, keyOf, estimate, canAnchor, stickMode, anchorOnce, holdKey }: ListInput<Item>) {
    this.#estimate = estimate;
    this.#canAnchor = canAnchor ?? (() => true);
    this.#stickMode = stickMode;
    if (items !== this.#items) this.#replace(items, keyOf);
    if (anchorOnce && !this.#anchoredOnce && this.#index.has(anchorOnce)) {
      this.#anchoredOnce = true;
      this.goToKey(anchorOnce, -OPENING_GAP);
    }
    const held = holdKey ? this.offsetOf(holdKey) : undefined;
    if (held === undefined || !this.isAtBottom || held < this.#top) return; // a reader may have passed it
    if (held - OPENING_GAP < this.total - this.#viewport) this.goToKey(holdKey!, -OPENING_GAP);
  }

  #replace(items: readonly Item[], keyOf: (item: Item) => string) {
    const keys = items.map(keyOf);
    const index = new Map(keys.map((key, at) => [key, at]));
    const top = this.#anchoredTop();
    if (top !== null && !index.has(this.#anchorKey!)) {
      // The anchor was removed: the nearest row that is left takes over.
      const at = this.#index.get(this.#anchorKey!)!;
      const isLeft = (key: string) => index.has(key) && this.#canAnchor(items[index.get(key)!]!);
      const next = this.#keys.slice(at).find(isLeft) ?? this.#keys.slice(0, at).findLast(isLeft);
      if (next !== undefined) this.#anchorTo(next, top);
    }
    this.#items = items;
    this.#keys = keys;
    this.#index = index;
    this.#rebuild();
  }

  #rebuild() {
    const { length } = this.#keys;
    if (this.#offsets.length !== length + 1) this.#offsets = new Float64Array(length + 1);
    let sum = 0;
    for (let at = 0; at < length; at++) {
      this.#offsets[at] = sum;
      sum += this.#heights.get(this.#keys[at]!) ?? this.#estimate(this.#items[at]!);
    }
    this.#offsets[length] = sum;
  }

  /** The first row that ends below `y`. A row's lower edge belongs to the next one. */
  #rowAt(y: number): number {
    let low = 0;
    let high = this.count;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (this.#offsets[middle + 1]! <= y) low = middle + 1;
      else high = middle;
    }
    return low;
  }

  /** Where the text of a row begins. */
  #lineAt = (index: number) => this.#offsets[index]! + (this.#leads.get(this.#keys[index]!) ?? 0);

  #anchorTo(key: string, y: number) {
    this.#anchorDelta = y - this.#lineAt(this.#index.get(key)!);
    this.#anchorKey = key;
  }

  #anchoredTop(): number | null {
    const index = this.#anchorKey === null ? undefined : this.#index.get(this.#anchorKey);
    return index === undefined ? null : this.#lineAt(index) + this.#anchorDelta;
  }

  /** Where the list is about to stand; its rows must be drawn before it gets there. */
  #intendedTop(): number {
    const maxTop = Math.max(0, this.total - this.#viewport);
    if (this.isAtBottom) return maxTop;
    return Math.min(maxTop, Math.max(0, this.#anchoredTop() ?? this.#top));
  }

  computeWindow(overscan: number) {
    const top = this.#intendedTop();
    this.#start = Math.min(this.#rowAt(top - overscan), Math.max(0, this.count - 1));
    this.#end = Math.min(this.count, this.#rowAt(top + this.#viewport + overscan) + 1);
  }

  setViewport(height: number) {
    this.#viewport = height || FIRST_VIEWPORT;
  }

  /** Answers whether any height changed. */
  measure(rows: Iterable<RowMeasure>): boolean {
    let hasChanged = false;
    for (const { key, height, lead } of rows) {
      if (height <= 0) continue;
      // Nobody has seen the row before, so its top stays rather than its text.
      if (key === this.#anchorKey && !this.#leads.has(key)) this.#anchorDelta -= lead;
      this.#leads.set(key, lead);
      if (Math.abs((this.#heights.get(key) ?? Number.NEGATIVE_INFINITY) - height) < 0.5) continue;
      this.#heights.set(key, height);
      hasChanged = true;
    }
    if (hasChanged) this.#rebuild();
    return hasChanged;
  }

  #write(box: ScrollBox, position: number) {
    const wanted = Math.max(0, position);
    if (Math.abs(box.scrollTop - wanted) < 0.5) return;
    this.#written = wanted;
    box.scrollTop = wanted;
  }

  /** Puts the list where it belongs, after rows were drawn or anything changed its size. */
  restore(box: ScrollBox) {
    const wanted = this.isAtBottom ? null : this.#anchoredTop();
    if (this.isAtBottom) this.#write(box, box.scrollHeight - box.clientHeight);
    if (wanted !== null) {
      this.#write(box, wanted);
      if (Math.abs(box.scrollTop - wanted) > 1) {
        this.#updateAnchor(box.scrollTop);
        if (wanted > box.scrollTop) this.#wantsEnd = this.#stickMode; // it reached the end
      }
    }
    this.#top = box.scrollTop;
  }

  /** The list itself was moved on the screen by so much, as by a notice that appeared above it. */
  moveBy(distance: number) {
    if (!this.isAtBottom) this.#anchorDelta += distance;
  }

  #updateAnchor(y: number) {
    this.#top = y;
    this.#anchorKey = null;
    if (this.count === 0) return;
    const first = Math.min(this.count - 1, this.#rowAt(y));
    const visible: number[] = [];
    for (let at = first; at < this.count && this.#offsets[at]! <= y + this.#viewport; at++) visible.push(at);
    // Best is a row whose text begins in view, and whose height will not change any more.
    const steady = visible.filter((at) => this.#canAnchor(this.#items[at]!));
    const measured = steady.filter((at) => this.#heights.has(this.#keys[at]!));
    const chosen = measured.find((at) => this.#lineAt(at) >= y) ?? measured[0] ?? steady[0] ?? first;
    this.#anchorTo(this.#keys[chosen]!, y);
  }

  /** Whether all that is in view is drawn. */
  covered({ scrollTop, clientHeight }: ScrollBox): boolean {
    if (this.count === 0 || clientHeight === 0) return true;
    const last = Math.min(this.count - 1, this.#rowAt(scrollTop + clientHeight));
    return Math.min(last, this.#rowAt(scrollTop)) >= this.#start && last < this.#end;
  }

  /** `need` says whether more rows must be drawn: at once, before the frame is shown, or soon. */
  onScroll(box: ScrollBox): { need: 'none' | 'soon' | 'now'; distance: number; isByUser: boolean } {
    const y = box.scrollTop;
    const distance = box.scrollHeight - box.clientHeight - y;
    const isByUser = Math.abs(y - this.#written) > 1;
    this.#written = -1;
    if (isByUser) this.#wantsEnd = this.#stickMode && distance <= STICK_WITHIN;
    this.#updateAnchor(y);
    if (this.count === 0) return { need: 'none', distance, isByUser };
    if (!this.covered(box)) return { need: 'now', distance, isByUser };
    const last = Math.min(this.count - 1, this.#rowAt(y + box.clientHeight));
    const nearsStart = this.#start > 0 && this.#rowAt(y) - this.#start < ROWS_AHEAD;
    const nearsEnd = this.#end < this.count && this.#end - 1 - last < ROWS_AHEAD;
    return { need: nearsStart || nearsEnd ? 'soon' : 'none', distance, isByUser };
  }

  /** `delta` less than 0 leaves room above the row. */
  goToKey(key: string, delta: number) {
    this.#wantsEnd = false;
    this.#anchorKey = key;
    this.#anchorDelta = delta - (this.#leads.get(key) ?? 0);
  }

  goToBottom() {
    this.#anchoredOnce = true; // a row to open at that comes only now is too late
    this.#wantsEnd = true;
  }

  /** Scrolls only as far as the whole row needs. */
  ensureVisible(box: ScrollBox, index: number) {
    const top = this.#offsets[index] ?? 0;
    const bottom = this.#offsets[index + 1] ?? top;
    if (top < box.scrollTop) box.scrollTop = top;
    else if (bottom > box.scrollTop + box.clientHeight) box.scrollTop = bottom - box.clientHeight;
    this.#updateAnchor(box.scrollTop);
  }
}
