// Three dots that rise in turn: somebody is typing, or something is being read.
import './typing-dots.css';

export const TypingDots = () => (
  <span aria-hidden className="hvc-typing inline-flex items-center gap-[3px]">
    <i />
    <i />
    <i />
  </span>
);
