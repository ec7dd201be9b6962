// How the product's own secret tokens begin, so that whoever meets one in a text can tell and hide it.
export const TOKEN_PREFIXES = {
  hubDevice: 'hvdev_',
  accountAccess: 'hvacc_',
  accountRefresh: 'hvref_',
} as const;
