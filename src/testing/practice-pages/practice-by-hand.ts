// What `npm run practice` sets up: both pages as the services of a user-data folder, with contacts who answer.
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type PracticePage, startPracticePages } from './practice-pages';

const ANSWER_AFTER_MS = 4_000;
const ANSWERS = ['Thank you!', 'Good to know. Anything else I should do?', 'All right, see you then.'];

export const PRACTICE_SERVICES = [
  { id: 'whatsapp-000001', type: 'whatsapp', name: 'WhatsApp', url: 'https://web.whatsapp.com/' },
  { id: 'telegram-000002', type: 'telegram', name: 'Telegram', url: 'https://web.telegram.org/k/' },
] as const;

export async function preparePractice(userDataFolder: string) {
  if (!existsSync(join(userDataFolder, 'services.json'))) writeFirstFiles(userDataFolder);
  const pages = await startPracticePages({ notifies: true });
  letContactsAnswer(pages.whatsapp);
  letContactsAnswer(pages.telegram);
  return pages;
}

function writeFirstFiles(folder: string) {
  const write = (name: string, value: object) => writeFileSync(join(folder, name), JSON.stringify(value));
  const createdAt = new Date().toISOString();
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  write('services.json', { version: 1, services: PRACTICE_SERVICES.map((service) => ({ ...service, createdAt })) });
  write('settings.json', { session: { lastServiceId: PRACTICE_SERVICES[0].id } });
}

function letContactsAnswer(page: PracticePage) {
  let turn = 0;
  page.onSent(({ chat }) => {
    const author = page.chat(chat).kind === 'group' ? 'Ratna' : undefined;
    // A page that sleeps does not say that it has heard; it finds the answer when it wakes.
    const answer = () => page.deliver(chat, ANSWERS[turn++ % ANSWERS.length]!, { author }).catch(() => {});
    setTimeout(answer, ANSWER_AFTER_MS).unref();
  });
}
