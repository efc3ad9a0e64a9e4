/** The links in a text that the seller has pasted: apps copy a sentence around each, often without a space. */
export const shareLinks = (text: string): string[] => text.match(/https?:\/\/[^\s"'<>\u0080-\uffff]+/gi) ?? [];
