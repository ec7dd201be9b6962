// A chat's name, which the page may show cut short but keeps whole in an attribute.
import { norm, textOf } from '../common/text';

export const titleOf = (element: Element | null) => norm(element?.getAttribute('title') || textOf(element));
