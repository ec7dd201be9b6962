// Gives the page a core to talk to when a plain browser shows it.
const answers: Record<string, unknown> = {
  'app:info': { name: 'Halvana', version: '0.1.0', platform: 'linux', locale: 'id-ID' },
};

window.hv = {
  invoke: async <Answer>(channel: string) => {
    if (channel in answers) return structuredClone(answers[channel]) as Answer;
    throw new Error(`no answer for ${channel}`);
  },
  send() {},
  on: () => () => {},
};
