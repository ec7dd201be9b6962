// The page of live view: choose a service, then watch it.
import { useState } from 'react';
import type { Wish } from '../../contract';
import { Choice } from './choice';
import { createViewerSession, type ViewerSession } from './session/viewer-session';
import { Viewer } from './viewer';

type OpenSession = { session: ViewerSession; wish: Wish; title: string };

function begin(wish: Wish, title: string): OpenSession {
  const session = createViewerSession(wish);
  void session.start();
  return { session, wish, title };
}

/** `/devices/ID/live?service=…` leads straight to that service. */
function beginFromAddress() {
  const deviceId = /^\/devices\/([^/]+)\/live$/.exec(location.pathname)?.[1];
  const account = new URLSearchParams(location.search).get('service');
  return deviceId && account ? begin({ deviceId, account, mode: 'control' }, '') : null;
}

export function LiveView() {
  const [open, setOpen] = useState(beginFromAddress);

  function start(wish: Wish, title: string) {
    open?.session.leave();
    setOpen(begin(wish, title));
  }

  function close() {
    open?.session.leave();
    setOpen(null);
  }

  if (!open) return <Choice onChoose={start} />;
  const { session, wish, title } = open;
  return <Viewer session={session} title={title} onAgain={() => start(wish, title)} onClose={close} />;
}
