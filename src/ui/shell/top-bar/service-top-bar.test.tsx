// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { screenText, showScreen } from '../../../testing/fixtures/shown-screen';
import { runtime, service } from '../../../testing/played-core/scenes';
import { useAppStore } from '../../state/store/app-store';
import { ServiceTopBar } from './service-top-bar';

test('no page can hide the warning about its host by asking to go elsewhere', async () => {
  const chat = service('whatsapp', 1);
  const state = runtime(chat.id, { offHost: 'not-chat.example', heldBack: 'https://news.example/' });
  useAppStore.setState({ services: [chat], states: { [chat.id]: state } });
  await showScreen(() => <ServiceTopBar service={chat} />);
  assert.match(screenText(), /This page is from not-chat\.example.*wants to go to news\.example/);
});
