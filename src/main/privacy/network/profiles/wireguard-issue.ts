// What can be wrong with a WireGuard configuration, and how it is told.
import type { Lang } from '../../../../shared/base/language';
import { nt } from '../errors/network-texts';

const ISSUE_KEYS = {
  empty: 'wg.empty',
  too_large: 'wg.tooLarge',
  binary: 'wg.binary',
  outside_section: 'wg.outsideSection',
  unknown_section: 'wg.unknownSection',
  bad_line: 'wg.badLine',
  unknown_key: 'wg.unknownKey',
  unrecognized: 'wg.unrecognized',
  duplicate_key: 'wg.duplicateKey',
  duplicate_interface: 'wg.duplicateInterface',
  missing_interface: 'wg.missingInterface',
  missing_peer: 'wg.missingPeer',
  missing_key: 'wg.missingKey',
  bad_key: 'wg.badKey',
  zero_key: 'wg.zeroKey',
  bad_value: 'wg.badValue',
  too_many: 'wg.tooMany',
  too_many_peers: 'wg.tooManyPeers',
  own_peer: 'wg.ownPeer',
  duplicate_peer: 'wg.duplicatePeer',
  mtu_ipv6: 'wg.mtuIpv6',
} as const;

export type WireguardIssue = {
  readonly code: keyof typeof ISSUE_KEYS;
  /** From 1; null for a problem of the whole text. */
  readonly line: number | null;
  readonly key?: string;
  /** Which [Peer] section, from 1. */
  readonly peer?: number;
};

/** Ends the reading of a configuration from wherever the issue is found. */
export class WireguardRefusal extends Error {
  constructor(readonly issue: WireguardIssue) {
    super(issue.code);
  }
}

export function wireguardIssueMessage({ code, line, key = '', peer }: WireguardIssue, lang: Lang): string {
  const msg = nt(lang, ISSUE_KEYS[code], { key });
  if (line !== null) return nt(lang, 'wg.line', { line, msg });
  return code === 'missing_key' && peer !== undefined ? nt(lang, 'wg.peer', { peer, msg }) : msg;
}
