/** What the director desk starts from when no other page asks for a script. */
export const defaultDirectorRequest = {
  initialPrompt: '',
  initialImageRefs: [] as readonly unknown[],
  durationSeconds: 15,
  aspectRatio: '9:16',
};
