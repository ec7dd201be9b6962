// Sees to it that the browser and the file dialogs can name every file.
import { spawnSync } from 'node:child_process';

/**
 * Where the desktop's language is not installed, or none is set, programs know English letters only: the browser would
 * save each file with any other letter in its name as "download". One part that is missing spoils the others.
 */
export function allowAllLetters(environment: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const { stdout } = spawnSync('locale', ['charmap'], { env: environment, encoding: 'utf8' });
  return stdout?.trim() === 'ANSI_X3.4-1968' ? { ...environment, LC_ALL: 'C.UTF-8' } : environment;
}
