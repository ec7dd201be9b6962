// The letters on the account's avatar.
export function profileInitials(name: string): string {
  const letters = (name.match(/\S+/g) ?? []).map((word) => [...word][0]);
  return `${letters[0] ?? '?'}${letters.length > 1 ? letters.at(-1) : ''}`.toUpperCase();
}
