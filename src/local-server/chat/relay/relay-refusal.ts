// The relay turns a request down with a code alone. The engine finds the words.
import { Refusal } from '../../frame/refusal';

export const refused = (code: string) => new Refusal(409, code, code);
