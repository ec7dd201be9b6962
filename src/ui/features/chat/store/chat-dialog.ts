// Which dialog of the chat is open, and for what. dialogs/chat-dialog-router.tsx shows it.
import type { HvChatDeviceView } from '../../../../shared/chat/chat-records';
import type { EngineResult } from '../../../../shared/chat/engine-protocol';

export type SettingsTab = 'profile' | 'devices' | 'privacy' | 'accounts';
/**
 * `sig_pub` is left out of the type, so code that shows a `linkApprove` dialog cannot read it from
 * the preview.
 */
export type LinkPreview = Omit<EngineResult<'link.preview'>, 'sig_pub'>;

/**
 * The store holds one of these or null, so one dialog at most is described at a time. Check `type`
 * first: it tells TypeScript which of the other fields exist. Each variant carries the ids its
 * dialog acts on, so that it need not depend on which conversation is selected.
 */
export type ChatDialogDescriptor =
  | { readonly type: 'newChat'; readonly group?: boolean }
  | { readonly type: 'settings'; readonly tab?: SettingsTab }
  | { readonly type: 'safety'; readonly accountId: string }
  | {
      readonly type: 'report';
      readonly conversationId: string;
      readonly accountId: string;
      /**
       * Absent when the report names only an account in a conversation.
       */
      readonly messageId?: string;
    }
  | { readonly type: 'acceptIdentity'; readonly accountId: string; readonly conversationId: string }
  | { readonly type: 'addMembers' | 'rename' | 'recreate' | 'leave'; readonly conversationId: string }
  /** `blocked` is what the account is to be. */
  | { readonly type: 'block'; readonly accountId: string; readonly blocked: boolean; readonly conversationId?: string }
  | { readonly type: 'removeMember'; readonly conversationId: string; readonly accountId: string }
  | {
      readonly type: 'deleteMessage';
      readonly conversationId: string;
      readonly messageId: string;
      /**
       * Required, so whoever opens the dialog has to decide it beforehand.
       */
      readonly forAll: boolean;
    }
  | { readonly type: 'linkApprove'; readonly code: string; readonly preview: LinkPreview }
  | { readonly type: 'revokeDevice'; readonly device: HvChatDeviceView };
