/** The links in a text that the seller has pasted: apps copy a sentence around each. */
export const shareLinks = (text: string): string[] => text.match(/https?:\/\/[^\s"'<>，。！]+/gi) ?? [];
