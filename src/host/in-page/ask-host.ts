// A question that the shell page stands still for, some milliseconds: the browser wants the answer within its event.
// It asks with a request, never with a dialog: the window takes no keys while it has one open, in any of its views.

/** The host answers it before it leaves the browser. The question follows in the address: the host reads no bodies. */
export const SHELL_QUESTIONS = 'https://host.invalid/question/';

export function askHost<Answer>(asked: { kind: string }, withoutAnswer: Answer): Answer {
  try {
    const question = new XMLHttpRequest();
    question.open('GET', SHELL_QUESTIONS + encodeURIComponent(JSON.stringify(asked)), false);
    question.send();
    return JSON.parse(question.responseText) as Answer;
  } catch {
    return withoutAnswer;
  }
}
