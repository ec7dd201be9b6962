// Single values of live view that its requests and the messages of its encoder page check alike.
import * as v from 'valibot';
import { UUID_PATTERN } from '../base/identifiers';
import { matching } from '../base/schema-rules';

export const LiveViewPinSchema = matching(/^[0-9]{6,12}$/);
/** The id of a session. */
export const LiveViewSidSchema = matching(UUID_PATTERN);

/** The right to capture one view, once. */
export const EncTicketIdSchema = matching(/^[A-Za-z0-9_-]{8,64}$/);
/** States of a peer connection and of its data channel, as browsers call them. */
export const PcStateSchema = v.picklist(['new', 'connecting', 'connected', 'disconnected', 'failed', 'closed']);
export const DcStateSchema = v.nullable(v.picklist(['connecting', 'open', 'closing', 'closed']));
/** How the pictures travel, and by which protocol to the relay. */
export const PathSchema = v.nullable(v.picklist(['p2p', 'relay']));
export const RelayProtoSchema = v.nullable(v.picklist(['udp', 'tcp', 'tls']));
