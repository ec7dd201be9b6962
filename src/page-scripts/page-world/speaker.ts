// Plays the page's sound on the speaker that the person has chosen, but leaves alone what the page directs itself.
import { apply, getterOf, listen, replaceGetter, replaceMethod } from './natives';
import { createWeakList } from './weak-list';

type Output = HTMLMediaElement | AudioContext;
const USUAL_SPEAKER = '';

/** Of all elements, or of all audio contexts. */
function directOutputs<Kind extends Output>(prototype: Kind) {
  const { setSinkId } = prototype as HTMLMediaElement;
  const speakerOf = getterOf(prototype, 'sinkId');
  const outputs = createWeakList<Output>();
  /** Where we have sent them; null for those that the page directs. */
  const directed = new WeakMap<Output, string | null>();
  const find = directed.get.bind(directed);
  const note = directed.set.bind(directed);
  let speaker = USUAL_SPEAKER;

  async function direct(output: Output) {
    const current = find(output);
    if (current === null || current === speaker) return;
    note(output, speaker);
    try {
      await apply(setSinkId, output, [speaker]);
    } catch {
      // The speaker has just gone, or the output: nothing is lost.
    }
  }

  replaceMethod(prototype, 'setSinkId', async (native, output, args) => {
    note(output as Output, null);
    return apply(native, output, args);
  });

  return {
    /** It is about to make sound. */
    use(output: unknown) {
      try {
        if (find(output as Output) === undefined) {
          note(output as Output, speakerOf(output) === USUAL_SPEAKER ? USUAL_SPEAKER : null);
          outputs.add(output as Output);
        }
        direct(output as Output);
      } catch {
        // It only looks like one of the kind, and has no speaker.
      }
    },
    setSpeaker(id: string) {
      speaker = id;
      outputs.keep((output) => {
        direct(output);
        return true;
      });
    },
  };
}

/** Answers how to choose a speaker; null is the usual one. */
export function directSound(): (speaker: string | null) => void {
  const elements = directOutputs(HTMLMediaElement.prototype);
  const contexts = directOutputs(AudioContext.prototype);
  const targetOf = getterOf(Event.prototype, 'target');

  replaceMethod(HTMLMediaElement.prototype, 'play', (native, element, args) => {
    elements.use(element);
    return apply(native, element, args);
  });
  listen(window, 'play', (event) => elements.use(targetOf(event)), true); // some begin without a call
  replaceGetter(BaseAudioContext.prototype, 'destination', (native, context, args) => {
    contexts.use(context);
    return apply(native, context, args);
  });

  return (speaker) => {
    elements.setSpeaker(speaker ?? USUAL_SPEAKER);
    contexts.setSpeaker(speaker ?? USUAL_SPEAKER);
  };
}
