// Links and forms that open a window. One that will not know its opener is loaded by the browser at once, before anybody
// has been asked about it: a link that works only once would be used up, though the window is refused. With an opener it
// waits. So where the host will refuse it, it gets one.
import type { Listen } from './lasting-listeners';
import type { Observation } from './page-wire';

export type NewWindowsDeps = {
  listen: Listen;
  tell: (seen: Observation) => void;
  /** The page stands still until the host has answered. */
  mayLoad: (address: string, isPosted: boolean) => boolean;
};

const isLink = (target: unknown): target is HTMLAnchorElement | HTMLAreaElement =>
  target instanceof HTMLAnchorElement || target instanceof HTMLAreaElement;
/** A form's own properties may be hidden by its fields. */
const read = (element: Element, name: string) => Element.prototype.getAttribute.call(element, name) ?? '';

export function holdNewWindows({ listen, tell, mayLoad }: NewWindowsDeps) {
  const held = new WeakSet<Element>();
  let button: HTMLElement | null = null;

  function hold(element: Element, readEither = (name: string) => read(element, name)) {
    const target = (readEither('target') || findBaseTarget()).toLowerCase();
    if (held.has(element) || !opensWindow(target)) return;
    const isForm = element instanceof HTMLFormElement;
    const written = isForm ? readEither('action') : read(element, 'href');
    if (!URL.canParse(written, document.baseURI)) return;
    const address = new URL(written, document.baseURI).href;
    const isPosted = isForm && readEither('method').toLowerCase() === 'post';
    if (isPosted) tell({ type: 'formPosted', facts: { address } });

    const rel = element.getAttributeNode('rel')?.value;
    const words = new Set(rel?.toLowerCase().split(/\s+/));
    const isAlone = words.has('noopener') || words.has('noreferrer') || (target === '_blank' && !words.has('opener'));
    if (!isAlone || mayLoad(address, isPosted)) return;
    held.add(element);
    element.setAttribute('rel', 'opener');
    setTimeout(() => {
      // By then the browser has read it.
      held.delete(element);
      if (rel === undefined) element.removeAttribute('rel');
      else element.setAttribute('rel', rel);
    });
  }

  const holdLink = (event: Event) => {
    const link = event.composedPath().find(isLink);
    if (link && !event.defaultPrevented) hold(link);
  };
  // On its way down, since the page may keep the click to itself, and on its way up, since it may change the link.
  listen('click', holdLink, true);
  listen('click', holdLink);
  listen('click', (event) => event.composedPath().forEach(followTree), true);
  const noteButton = ({ submitter }: SubmitEvent) => {
    button = submitter;
    setTimeout(() => {
      button = null;
    });
  };
  listen('submit', noteButton, true);
  // The last moment before a form goes out, also where a script sends it.
  const holdForm = ({ target: form }: Event) => {
    if (form instanceof HTMLFormElement)
      hold(form, (name) => (button && read(button, `form${name}`)) || read(form, name));
  };
  listen('formdata', holdForm, true);

  /** What happens to forms in a shadow tree is heard only there, and in a closed one whose link is clicked. */
  function followTree(root: unknown) {
    if (!(root instanceof ShadowRoot)) return;
    root.addEventListener('submit', noteButton as (event: Event) => void, true);
    root.addEventListener('formdata', holdForm, true);
    if (root.mode === 'closed') root.addEventListener('click', holdLink);
  }

  return {
    followTree,
    /** No listener hears of a script's click on a link that is not in the document. */
    noteScriptClick(clicked: unknown) {
      if (isLink(clicked) && !clicked.isConnected) hold(clicked);
    },
  };
}

const findBaseTarget = () => document.querySelector('base[target]')?.getAttribute('target') ?? '';

/** And does not lead into a frame that is there already. */
export function opensWindow(target: string): boolean {
  if (/^(?:|_self|_parent|_top)$/i.test(target)) return false;
  return /^_blank$/i.test(target) || !document.querySelector(`:is(iframe, frame)[name="${CSS.escape(target)}" i]`);
}
