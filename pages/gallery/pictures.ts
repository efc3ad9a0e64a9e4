/**
 * Resolves bundled JPEG addresses by bare name; an unknown name yields undefined.
 */
const files = import.meta.glob<string>('./pictures/*.jpg', { eager: true, import: 'default' });

export const picture = (name: string) => files[`./pictures/${name}.jpg`];
