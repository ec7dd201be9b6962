// Searches a folder for texts that must not be there.
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';

/** "file: text" for each text that stands in a file, with one or two bytes a letter. */
export function findInFiles(folder: string, texts: readonly string[]): string[] {
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((name) =>
    statSync(join(folder, name), { throwIfNoEntry: false })?.isFile(),
  );
  return files.flatMap((name) => {
    const bytes = readFileSync(join(folder, name));
    const holds = (text: string) => bytes.includes(text) || bytes.includes(Buffer.from(text, 'utf16le'));
    return texts.filter(holds).map((text) => `${name}: ${text}`);
  });
}
