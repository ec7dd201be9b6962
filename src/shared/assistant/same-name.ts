// Whether a chat bears the name that somebody gives. On their way, names lose marks that nobody sees. Of two chats that
// differ in nothing else, none is chosen.
import { TAG_LETTERS, WITHOUT_WIDTH } from '../base/invisible-characters';

const UNSEEN = new RegExp(String.raw`[\p{Bidi_Control}\u00AD\uFE0E\uFE0F${WITHOUT_WIDTH}${TAG_LETTERS}]`, 'gu');

const normal = (text: string) => text.normalize('NFC').replace(/\s+/g, ' ').trim().toLowerCase();
/** Some people choose a name of nothing but such marks. */
const nameIn = (text: string | null | undefined) => normal((text ?? '').replace(UNSEEN, '')) || normal(text ?? '');

/** An empty title is nobody's name. */
export function sameName(title: string | null | undefined, name: string | null | undefined): boolean {
  const shown = nameIn(title);
  return shown !== '' && shown === nameIn(name);
}
