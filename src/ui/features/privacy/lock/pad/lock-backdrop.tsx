// Two soft glows behind a screen that stands in for the whole window.
const glow = (place: string, percent: number) =>
  `radial-gradient(55% 50% at ${place}, color-mix(in srgb, var(--color-accent) ${percent}%, transparent), transparent)`;

export const LockBackdrop = () => (
  <div
    aria-hidden
    className="pointer-events-none absolute inset-0"
    style={{ backgroundImage: `${glow('50% 0%', 13)}, ${glow('85% 100%', 7)}` }}
  />
);
