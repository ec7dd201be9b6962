// Makes a user's own style and script ready for a page.

// These must come first in a style sheet and cannot stand in a layer. An address may hold semicolons. Each text can be
// read in one way only: with a choice, a long one would keep the core busy.
const COMMENT = /\/\*(?:[^*]|\*(?!\/))*\*\//.source;
const QUOTED = /"[^"]*"|'[^']*'/.source;
const ADDRESS = `url\\((?:${QUOTED}|[^"')])*\\)`;
const LEADING_RULE = new RegExp(
  `^\\s*(?:${COMMENT}\\s*)*(@(charset|import|namespace)\\b(?:${QUOTED}|${ADDRESS}|(?!url\\()[^;"'])*;)`,
  'i',
);
const BYTE_ORDER_MARK = /^\ufeff/;

/** In a layer, so that a plain rule gives way to the site's own and an `!important` one always wins. "" for nothing. */
export function wrapCustomStyle(style: string): string {
  let rest = style.replace(BYTE_ORDER_MARK, '');
  if (rest.trim() === '') return '';
  const leading: string[] = [];
  for (let found = LEADING_RULE.exec(rest); found; found = LEADING_RULE.exec(rest)) {
    const [all, rule = '', kind = ''] = found;
    if (kind.toLowerCase() !== 'charset') leading.push(`${rule}\n`);
    rest = rest.slice(all.length);
  }
  return `${leading.join('')}@layer halvana-custom {\n${rest}\n}\n`;
}

/** Its errors go to the page's console, where whoever wrote it looks for them. "" for nothing. */
export function wrapCustomScript(script: string): string {
  const code = script.replace(BYTE_ORDER_MARK, '');
  if (code.trim() === '') return '';
  return `;(() => { try {\n${code}\n} catch (error) { console.error('[Halvana] JS kustom gagal:', error) } })()`;
}
