// Gives each frame from the hub to whoever handles it. A frame that is dropped is never answered, and however many
// come, each kind of complaint is logged once a minute.
import type { HubCommand } from '../../../shared/assistant/hub-command';
import type { QuietLog } from '../../base/limits/quiet-log';
import type { Forwarding } from './forwarding/forwarding';
import type { HubHello } from './frames/hello';
import type { HubFrame } from './frames/hub-frame';
import type { HubFeatures } from './gates/hub-features';
import type { HubStreams } from './hub-streams';
import type { CommandDispatcher } from './remote-commands';

export type FrameHandlers = {
  onHello(hello: HubHello): void;
  onAccountChanged(): void;
  /** Before it is carried out. */
  onCommand(command: HubCommand): void;
  dispatcher: Pick<CommandDispatcher, 'handleCommand' | 'handleResultAck' | 'handleAbandoned' | 'handleRevoked'>;
  streams: Pick<HubStreams, 'inventory' | 'outbox' | 'inbox'>;
  forwarding: Forwarding;
  hub: Pick<HubFeatures, 'inboxSupported'>;
  quiet: QuietLog;
};

export function routeFrame(frame: HubFrame, handlers: FrameHandlers) {
  const { dispatcher, streams, forwarding, hub, quiet } = handlers;
  switch (frame.kind) {
    case 'hello':
      return handlers.onHello(frame.hello);
    case 'command':
      handlers.onCommand(frame.command);
      return dispatcher.handleCommand(frame.command);
    case 'result_ack':
      return dispatcher.handleResultAck(frame.commandId, frame.applied);
    case 'command_abandoned':
      return dispatcher.handleAbandoned(frame.commandId);
    case 'command_revoked':
      return dispatcher.handleRevoked(frame.commandId);
    case 'inventory_ack':
      return streams.inventory.ack(frame.accepted, frame.rejected, frame.status, frame.retryAfterS);
    case 'event_ack':
      return streams.outbox.ack(frame.eventId, frame.status, frame.message);
    case 'inbox_watch':
      if (hub.inboxSupported()) return streams.inbox.handleWatch(frame.frame);
      return quiet.warn('inbox-in-ungated', 'frame inbox_watch tanpa fitur inbox di hello diabaikan');
    case 'inbox_ack':
      return hub.inboxSupported() ? streams.inbox.handleAck(frame.frame) : undefined;
    case 'account_changed':
      quiet.debug('account', 'frame account_changed diterima');
      return handlers.onAccountChanged();
    case 'live_view':
      return forwarding.liveView.receive(frame.frame);
    case 'update_available':
      return forwarding.notices.receiveUpdate(frame.frame);
    case 'automation_policy':
      return forwarding.notices.receivePolicy(frame.frame, frame.clamped);
    case 'sync_changed':
      return forwarding.notices.receiveSyncChanged();
    case 'config_changed':
      return forwarding.config.receive(frame);

    case 'live_view_ignored':
      return quiet.warn(`lv-in-${frame.reason}`, 'frame live_view dari hub diabaikan', whyIgnored(frame));
    case 'config_changed_ignored':
      forwarding.config.noteUnreadable();
      if (frame.reason === 'unknown_scope')
        return quiet.debug('config-in', 'frame config_changed cakupan tak dikenal diabaikan');
      return quiet.warn(`config-in-${frame.reason}`, 'frame config_changed dari hub diabaikan', whyIgnored(frame));
    case 'unknown':
      return quiet.debug('unknown', 'frame tipe tidak dikenal diabaikan', { type: frame.type });
    case 'invalid':
      // Only types that we know get here, so the hub cannot make up new kinds.
      return quiet.warn(`invalid-${frame.type}`, 'frame rusak dari hub diabaikan', {
        type: frame.type,
        reason: frame.reason,
      });
  }
}

const whyIgnored = ({ reason, detail }: { reason: string; detail: string }) => ({
  reason,
  detail: detail.slice(0, 120),
});
