// DNS messages (RFC 1035): questions for the addresses of a name, and their answers.
export type NameAnswer = { addresses: readonly string[]; keepSeconds: number; isKnown: boolean };

const HEADER_BYTES = 12;
const NO_SUCH_NAME = 3;

export function writeNameQuestion(name: string, family: 4 | 6): Uint8Array {
  const labels = name
    .replace(/\.$/, '')
    .split('.')
    .map((label) => Buffer.from(label, 'latin1'));
  if (labels.some(({ length }) => length === 0 || length > 63)) throw new Error('not a host name');
  return Buffer.concat([
    Uint8Array.of(0, 0, 1, 0, 0, 1, 0, 0, 0, 0, 0, 0), // one question, please look further yourself
    ...labels.flatMap((label) => [Uint8Array.of(label.length), label]),
    Uint8Array.of(0, 0, family === 4 ? 1 : 28, 0, 1),
  ]);
}

/** Throws on an answer that makes no sense, or that tells of a fault of the server. */
export function parseNameAnswer(message: Uint8Array): NameAnswer {
  const bytes = Buffer.from(message.buffer, message.byteOffset, message.byteLength);
  const code = bytes.readUInt8(3) & 15;
  if ((bytes.readUInt8(2) & 128) === 0 || (code !== 0 && code !== NO_SUCH_NAME)) throw new Error('no answer to a name');
  let at = HEADER_BYTES;
  const skipName = () => {
    for (let length = bytes.readUInt8(at); length !== 0; length = bytes.readUInt8(at)) {
      if (length >= 192) {
        at++; // the rest stands elsewhere in the message
        break;
      }
      at += length + 1;
    }
    at++;
  };
  for (let questions = bytes.readUInt16BE(4); questions > 0; questions--) {
    skipName();
    at += 4;
  }
  const addresses: string[] = [];
  let keepSeconds = 300;
  for (let answers = bytes.readUInt16BE(6); answers > 0; answers--) {
    skipName();
    const type = bytes.readUInt16BE(at);
    const data = bytes.subarray(at + 10, at + 10 + bytes.readUInt16BE(at + 8));
    keepSeconds = Math.min(keepSeconds, bytes.readUInt32BE(at + 4));
    at += 10 + data.length;
    if (type === 1 && data.length === 4) addresses.push(data.join('.'));
    if (type === 28 && data.length === 16) addresses.push(data.toString('hex').match(/.{4}/g)!.join(':'));
  }
  return { addresses, keepSeconds, isKnown: code === 0 };
}
