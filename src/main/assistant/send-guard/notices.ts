// What the desktop shows when the send guard needs the user's attention.
import { type ApprovalRequest, recipientOf } from '../../../shared/assistant/send-guard-status';
import type { Lang } from '../../../shared/base/language';
import type { GuardedService } from './guarded-service';
import { formatUntil, sgText } from './send-guard-texts';

export type SendGuardNotice = {
  readonly tag: string;
  readonly title: string;
  readonly body: string;
  /** Fit for a locked screen. */
  readonly privateBody: string;
  /** A message waits for the person's answer. */
  readonly isAwaited?: boolean;
};

export const approvalTag = (requestId: string) => `hv-sendguard-approval-${requestId}`;

export function approvalNotice(lang: Lang, request: ApprovalRequest, isPrivate: boolean): SendGuardNotice {
  const privateBody = sgText(lang, 'notify.approvalBodyPrivate', { name: request.instanceName });
  return {
    tag: approvalTag(request.requestId),
    title: sgText(lang, 'notify.approvalTitle'),
    body: isPrivate
      ? privateBody
      : sgText(lang, 'notify.approvalBody', { to: recipientOf(request), text: request.textPreview }),
    privateBody,
    isAwaited: true,
  };
}

export function restrictionNotice(lang: Lang, { id, name }: GuardedService, until: number): SendGuardNotice {
  const body = sgText(lang, 'notify.restrictedBody', { name, until: formatUntil(lang, until) });
  return {
    tag: `hv-sendguard-restricted-${id}`,
    title: sgText(lang, 'notify.restrictedTitle'),
    body,
    privateBody: body,
  };
}
