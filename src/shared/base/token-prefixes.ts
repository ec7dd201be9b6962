// How the product's own secret tokens begin, so that whoever meets one in a text can tell and hide it.
export const TOKEN_PREFIXES = {
  hubDevice: 'hvdev_',
  /** Lets an assistant in at the server's MCP door. */
  assistant: 'hvai_',
  accountAccess: 'hvat_',
  accountRefresh: 'hvrt_',
} as const;
