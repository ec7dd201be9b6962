// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import type { ServiceLoadErrorKind } from '../../../shared/services/runtime-state';
import { screenText, showScreen } from '../../../testing/fixtures/shown-screen';
import { runtime, service } from '../../../testing/played-core/scenes';
import { useAppStore } from '../../state/store/app-store';
import { ServiceErrorPanel } from './error-panel';

test.each<ServiceLoadErrorKind>(['dns', 'proxy'])(
  'a screen reader hears what is wrong (%s), and not each second until the next attempt',
  async (kind) => {
    const chat = service('whatsapp', 1);
    const error = { code: '', message: '', kind, retryAt: new Date(Date.now() + 60_000).toISOString() };
    useAppStore.setState({ services: [chat], states: { [chat.id]: runtime(chat.id, { status: 'error', error }) } });
    await showScreen(() => <ServiceErrorPanel service={chat} />);
    expect(screenText()).toMatch(/Mencoba lagi dalam|Retrying in/);
    const readOut = [...document.querySelectorAll('[role=status]')].map((part) => part.textContent).join();
    expect(readOut).toContain(document.querySelector('h2')!.textContent);
    expect(readOut).not.toMatch(/Mencoba lagi dalam|Retrying in/);
  },
);
