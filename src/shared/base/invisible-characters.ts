// Characters that nobody sees, as sets for patterns. What Unicode names itself (`\p{Cc}`, `\p{Bidi_Control}`) needs none.

/** They turn whole stretches of a text around. The other marks of direction only set their neighbours right. */
export const TURNING = String.raw`\u202A-\u202E\u2066-\u2069`;

/** Letters of a language tag, which can hold a text within the text. */
export const TAG_LETTERS = String.raw`\u{E0000}-\u{E007F}`;

/** Some of them join letters or emoji, so what people read keeps them; what is compared, or names somebody, does not. */
export const WITHOUT_WIDTH = String.raw`\u200B-\u200D\u2060-\u2065\uFEFF`;
