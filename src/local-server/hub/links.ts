// The hub's links, at most one for each device: who may connect, the hello, and which part takes which frame.
import * as v from 'valibot';
import { type WebSocket, WebSocketServer } from 'ws';
import { createEvent, type Unsubscribe } from '../../shared/base/event';
import { CLOSE, HUB_SUBPROTOCOL } from '../../shared/online/hub-contract';
import type { Accounts } from '../account/accounts';
import type { Configuration } from '../account/configuration';
import { isoTime, SECOND_MS } from '../frame/clock';
import type { Frame } from '../frame/frame';
import type { UpgradeHandler } from '../frame/front-door';
import { tokenRefused } from '../frame/refusal';
import { bearerOf } from '../frame/secrets';
import type { Device, Devices } from './devices';
import { createLink, type HubFrame, type Link } from './link';

/**
 * Upgrades a request with a known bearer token to a WebSocket and keeps the current link of each
 * device in a map, which the other functions consult before they act. Opening a socket ends the
 * device's former link, sends the hello and then reports the new link as up. A message from a
 * current link must pass the envelope, the service lookup, the size limit and the service's rule
 * before it is taken; a failure there ends the link. Services and features have to be registered
 * before desktops connect, because each hello copies the features known at that moment.
 */
export const DEFAULT_HUB_LIMITS = {
  max_inflight: 200,
  ping_interval_s: 25,
  max_frame_bytes: 1_048_576,
  events_per_minute: 60,
  max_inventory_services: 100,
};
export type HubLimits = typeof DEFAULT_HUB_LIMITS;

/** One kind of frame that desktops send. */
export type Service<Rule extends v.GenericSchema = v.GenericSchema> = {
  type: string;
  rule: Rule;
  /**
   * Counts the bytes of the raw message. A value above `max_frame_bytes` has no effect, because
   * the socket itself already stops there.
   */
  maxBytes?: number;
  take(link: Link, frame: v.InferOutput<Rule>): void;
};
export type Hello = HubFrame & { features: string[]; limits: HubLimits };

export type LinksDeps = {
  accounts: Pick<Accounts, 'get' | 'onChange'>;
  devices: Pick<Devices, 'withToken' | 'onForgotten'>;
  configuration: Pick<Configuration, 'globalVersions'>;
  limits: HubLimits;
};
export type Links = ReturnType<typeof createLinks>;

/**
 * A loose object, so the fields of the particular frame survive for the service's own rule to
 * check. A binary message is handed in as null and fails at the string.
 */
const Envelope = v.pipe(v.string(), v.parseJson(), v.looseObject({ v: v.literal(1), type: v.string() }));
/** A desktop that signs out or pairs anew hangs up by itself. A 4003 before that would tell it that it was thrown out. */
const HANG_UP_GRACE_MS = 5 * SECOND_MS;
const GOODBYE_MS = 500;

export function createLinks({ clock, onError }: Frame, { accounts, devices, configuration, limits }: LinksDeps) {
  const sockets = new WebSocketServer({
    noServer: true,
    clientTracking: false,
    autoPong: false,
    maxPayload: limits.max_frame_bytes,
    handleProtocols: (offered) => offered.has(HUB_SUBPROTOCOL) && HUB_SUBPROTOCOL,
  });
  const links = new Map<string, Link>();
  const services = new Map<string, Service>();
  const features = new Set<string>();
  const up = createEvent<Link>(onError);
  const down = createEvent<Link>(onError);
  const received = createEvent<{ link: Link; frame: HubFrame }>(onError);
  const refused = createEvent<{ link: Link; type: string; problem: string }>(onError);
  let changeHello: ((hello: Hello) => HubFrame | null) | null = null;

  const list = (accountId?: string) =>
    [...links.values()].filter(({ device }) => accountId === undefined || device.accountId === accountId);

  function detach(link: Link) {
    // After a reconnect the map holds the new link under the same device id, and the old socket's
    // `close` comes later. Without this comparison that late event would remove the new link. It
    // also keeps `down` to one event for each link.
    if (links.get(link.device.id) !== link) return;
    links.delete(link.device.id);
    down.emit(link);
  }

  function end(link: Link, code: number, reason: string) {
    detach(link);
    link.close(code, reason);
  }

  function refuse(link: Link, type: string, problem: string) {
    // The type is the desktop's own text, so only a plain short name goes into the event and the
    // close reason: `live_view` stays, `Live-View` becomes `unknown`. With at most 32 characters
    // the reason has at most 48, well within the 123 bytes that a close frame allows.
    const name = /^[a-z_]{1,32}$/.test(type) ? type : 'unknown';
    refused.emit({ link, type: name, problem });
    end(link, CLOSE.POLICY, `protocol error: ${name}`);
  }

  function receive(link: Link, data: Buffer, isBinary: boolean) {
    // A socket can still deliver frames after its link was ended or replaced. They are dropped
    // without an answer.
    if (links.get(link.device.id) !== link || link.isSilent()) return;
    const envelope = v.safeParse(Envelope, isBinary ? null : data.toString());
    if (!envelope.success) return refuse(link, 'unknown', 'no frame');
    const frame = envelope.output;
    const service = services.get(frame.type);
    if (!service) return refuse(link, frame.type, 'not served');
    if (data.length > (service.maxBytes ?? limits.max_frame_bytes)) return refuse(link, frame.type, 'too large');
    const checked = v.safeParse(service.rule, frame, { abortEarly: true });
    // There is no path when a rule about the object as a whole failed, and then the fixed words
    // stand in.
    if (!checked.success) return refuse(link, frame.type, v.getDotPath(checked.issues[0]) ?? 'fields disagree');
    try {
      service.take(link, checked.output);
    } catch (error) {
      // An error in a service is reported but does not cost the desktop its link, and `received`
      // is still emitted.
      onError(error);
    }
    received.emit({ link, frame });
  }

  function open(socket: WebSocket, device: Device) {
    socket.on('error', () => {}); // `close` follows
    if (accounts.get(device.accountId)?.status !== 'active') return socket.close(CLOSE.ACCOUNT_INACTIVE);
    const former = links.get(device.id);
    // Has to come before `links.set`: `detach` finds the former link only while it is in the map,
    // and listeners hear its `down` before the `up` of the new one.
    if (former) end(former, CLOSE.REPLACED, 'replaced');

    const link = createLink(socket, device, limits.ping_interval_s * SECOND_MS);
    socket.on('message', (data: Buffer, isBinary) => receive(link, data, isBinary));
    socket.once('close', () => detach(link));
    links.set(device.id, link);

    const hello: Hello = {
      type: 'hello',
      device_id: device.id,
      server_time: isoTime(clock.now()),
      limits,
      features: [...features],
      config: { global: configuration.globalVersions(), account: {} },
    };
    const said = changeHello ? changeHello(hello) : hello;
    // The hello goes out before `up` is emitted, so whatever listeners send in answer to `up`
    // follows it.
    if (said) link.send(said);
    up.emit(link);
  }

  const upgrade: UpgradeHandler = (request, socket, head) => {
    const token = bearerOf(request.headers.authorization);
    const device = devices.withToken(token ?? '');
    if (!device) throw tokenRefused(token);
    sockets.handleUpgrade(request, socket, head, (opened) => open(opened, device));
  };

  devices.onForgotten(({ device, reason }) => {
    const link = links.get(device.id);
    if (!link) return;
    // The link leaves the map at once, so its frames are ignored from now on, even where the
    // socket stays open for the grace of five seconds.
    detach(link);
    const close = () => link.close(CLOSE.REVOKED, reason);
    if (reason === 'logout' || reason === 'replaced') clock.after(HANG_UP_GRACE_MS, close);
    else close();
  });
  accounts.onChange(({ id, status }) => {
    for (const link of list(id)) {
      if (status === 'active') link.send({ type: 'account_changed' });
      else end(link, CLOSE.ACCOUNT_INACTIVE, status);
    }
  });

  return Object.freeze({
    limits,
    upgrade,
    of: (deviceId: string) => links.get(deviceId) ?? null,
    list,
    /** A frame of a type that nobody serves ends its link. */
    serve: <Rule extends v.GenericSchema>(service: Service<Rule>) => void services.set(service.type, service),
    /** The hello lists a feature only when a part serves it. */
    announce: (feature: string) => void features.add(feature),
    /** For tests: what is said in place of each hello; null for nothing. */
    changeHello(change: (hello: Hello) => HubFrame | null): Unsubscribe {
      changeHello = change;
      return () => (changeHello = null);
    },
    onUp: up.on,
    onDown: down.on,
    /** After the frame was checked and taken. */
    onFrame: received.on,
    /** `problem` names the field, never its value. */
    onRefused: refused.on,
    async stop() {
      // Taken before the loop, because `end` removes each link from the map and a later list would
      // be empty. Links that have not closed after 500 ms are cut, so that one silent desktop does
      // not hold up the stop.
      const open = list();
      for (const link of open) end(link, CLOSE.GOING_AWAY, 'restart');
      const impatient = setTimeout(() => open.map((link) => link.cut()), GOODBYE_MS);
      await Promise.all(open.map((link) => link.closed));
      clearTimeout(impatient);
    },
  });
}
