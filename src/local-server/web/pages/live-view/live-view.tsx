// The page of live view: choose a service, then watch it.
import { useState } from 'react';
import type { Wish } from '../../contract';
import { Choice } from './choice';
import { createViewerSession, type ViewerSession } from './session/viewer-session';
import { Viewer } from './viewer';

export function LiveView() {
  const [open, setOpen] = useState<{ session: ViewerSession; wish: Wish; title: string } | null>(null);

  function start(wish: Wish, title: string) {
    open?.session.leave();
    const session = createViewerSession(wish);
    setOpen({ session, wish, title });
    void session.start();
  }

  function close() {
    open?.session.leave();
    setOpen(null);
  }

  if (!open) return <Choice onChoose={start} />;
  const { session, wish, title } = open;
  return <Viewer session={session} title={title} onAgain={() => start(wish, title)} onClose={close} />;
}
