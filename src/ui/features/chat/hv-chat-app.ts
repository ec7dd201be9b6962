// The chat's screens, which the shell loads when its area is first opened.
export { HvChatStage } from './stage/chat-stage';
export { HvChatTopBar } from './stage/chat-top-bar';
