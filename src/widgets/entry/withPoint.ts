/** A typed number with its point: many keyboards have a comma in its place, and Chinese ones a full stop of their own. */
export const withPoint = (text: string): string => text.replace(/[,，。．]/g, '.');
