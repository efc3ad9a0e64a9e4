/** Results in their order. What was noticed while cutting them travels with the list to whoever saves and shows it. */
export type ResultImages = readonly string[] & { processingNotice?: string };
