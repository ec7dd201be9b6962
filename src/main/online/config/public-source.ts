// Reads the public document, the only place that values come from, and applies those of its parts that are newer.
import {
  type ConfigParts,
  GLOBAL_DOC_TOPICS,
  type GlobalTopic,
  type PublicConfig,
  type TopicVersions,
} from '../../../shared/online/remote-config';
import { type ConfigContext, SAFETY_POLL_MS } from './config-context';
import { pauseAfterRateLimit, type ReadOutcome } from './refetcher';
import { newTopicState, noteShown } from './topic-state';

/** A part without an applier is only recorded. */
export type Appliers = { readonly [Topic in GlobalTopic]?: (part: ConfigParts[Topic]) => void };

/**
 * Keeps two records apart: the topic states say which versions the document has shown, while
 * applied says which are in force here. They differ when an applier throws or a part is not valid.
 */
export function createPublicSource(context: ConfigContext, apply: Appliers, onRead: () => void) {
  const { api, ended, now, log, quietLog } = context;
  const topics = { chat_beta: newTopicState(), desktop_updates: newTopicState(), features: newTopicState() };
  const applied: Partial<Record<GlobalTopic, number>> = {};
  const appliedAt: Partial<Record<GlobalTopic, number>> = {};
  let held: { document: PublicConfig; etag: string | null } | null = null;
  let isSupported: boolean | null = null;

  // One failing applier must not stop the other topics. False keeps the applied version as it was,
  // so the part is tried again at the next read. A topic without an applier counts as applied.
  function applyPart<Topic extends GlobalTopic>(topic: Topic, part: ConfigParts[Topic]): boolean {
    try {
      apply[topic]?.(part);
      return true;
    } catch (err) {
      quietLog.warn(`apply:${topic}`, 'penerap pengaturan global melempar error', { topic, err });
      return false;
    }
  }

  // Runs for unchanged documents too, which is how a part whose applier threw gets another try.
  function applyDocument({ versions, parts }: PublicConfig): boolean {
    let isProductive = false;
    for (const topic of GLOBAL_DOC_TOPICS) {
      const [version, part] = [versions[topic], parts[topic]];
      if (version === undefined) continue;
      // Skipped before noteShown, so the claim stays open: the refetcher reads again a few times
      // in case the part is corrected.
      if (!part) {
        quietLog.warn(`part:${topic}`, 'bagian dokumen konfigurasi tidak sah; nilai terakhir dipertahankan', { topic });
        continue;
      }
      // With version 3 applied, a document at 4 is applied and recorded, one at 3 or 2 is not.
      if (version > (applied[topic] ?? 0) && applyPart(topic, part)) {
        applied[topic] = version;
        appliedAt[topic] = now();
        log.info('pengaturan global diterapkan', { topic, version });
      }
      if (noteShown(topics[topic], version)) isProductive = true;
    }
    // Called after the loop, so the report to the hub includes the whole document at once.
    onRead();
    return isProductive;
  }

  async function read(): Promise<ReadOutcome> {
    const result = await api.publicConfig(held?.etag ?? null, ended);
    if (ended.aborted) return { isProductive: false };
    // Replaced by a good answer alone. An invalid one leaves the last document and its tag in
    // place, so the two still belong together.
    if (result.kind === 'ok') held = { document: result.value, etag: result.etag };
    switch (result.kind) {
      case 'ok':
      case 'not_modified':
        isSupported = true;
        return { isProductive: held !== null && applyDocument(held.document) };
      case 'unsupported':
        if (isSupported !== false) log.info('api tanpa GET /v1/public/config (api lama); topik global tidur');
        isSupported = false;
        // A missing endpoint proves no claim false. The claims are kept, and the next read waits
        // 15 minutes.
        return { isProductive: false, isMissing: true, pauseMs: SAFETY_POLL_MS };
      case 'rate_limited':
        quietLog.warn('document:rate', 'dokumen konfigurasi dibatasi laju; dicoba lagi');
        return { isProductive: false, pauseMs: pauseAfterRateLimit(result.retryAfterMs) };
      case 'invalid':
        quietLog.warn('document:invalid', 'dokumen konfigurasi publik tidak sah; nilai terakhir dipertahankan');
        return { isProductive: false };
      default:
        log.info('dokumen konfigurasi publik belum terbaca', { kind: result.kind });
        return { isProductive: false };
    }
  }

  return Object.freeze({
    topics,
    read,
    /** Null until the endpoint has answered. */
    isSupported: () => isSupported,
    // Copies, so that callers cannot alter the records.
    appliedAt: () => ({ ...appliedAt }),
    applied: (): TopicVersions => ({ ...applied }),
    /** The account's data brings versions of its own; when they are older than the document's, the document wins. */
    overrule(versionInAccountData: number | undefined) {
      const part = held?.document.parts.desktop_updates;
      // If the account data says 4 and version 5 is applied, the held part is applied once more.
      // It goes straight to applyPart, because applyDocument would skip a version that is not
      // above the applied one.
      const isOlder = versionInAccountData !== undefined && versionInAccountData < (applied.desktop_updates ?? 0);
      if (part && isOlder) applyPart('desktop_updates', part);
    },
  });
}
