/**
 * Whether `maxLength` of a text field also counts the Latin letters that a Chinese keyboard shows in the field until
 * the user chooses a character.
 */
export const countsComposition: boolean = false;
