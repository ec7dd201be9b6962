export function makeBrowserDictionary(dictionary: { affixes: Buffer; words: Buffer }): Buffer;
