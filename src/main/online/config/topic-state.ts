// What is known of one topic's versions; 0 is none. A claim only ever makes a version wanted: the API alone makes it seen.
export type TopicState = {
  /** The highest version that this desktop reflects. */
  seen: number;
  /** A newer one that was announced, and that the source has not shown yet. */
  want: number;
  /** The highest one that the account API itself announced. */
  trustedWant: number;
  /** The hub's claims up to this one have proved false. */
  giveUp: number;
};

export const newTopicState = (): TopicState => ({ seen: 0, want: 0, trustedWant: 0, giveUp: 0 });

/** True when the claim is news, and the source must be asked. */
export function noteClaim(topic: TopicState, version: number, isTrusted: boolean): boolean {
  if (version <= topic.seen || (!isTrusted && version <= topic.giveUp)) return false;
  const isNews = version > topic.want || (isTrusted && version > topic.trustedWant);
  topic.want = Math.max(topic.want, version);
  if (isTrusted) topic.trustedWant = Math.max(topic.trustedWant, version);
  return isNews;
}

/** True when the source has shown something new. */
export function noteShown(topic: TopicState, version: number): boolean {
  const isNews = version > topic.seen;
  if (isNews) topic.seen = version;
  if (version >= topic.want) topic.want = 0;
  return isNews;
}

export function giveUpOn(topic: TopicState) {
  topic.giveUp = Math.max(topic.giveUp, topic.want);
  topic.want = 0;
  topic.trustedWant = 0;
}
