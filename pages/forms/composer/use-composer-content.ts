/*
 * Holds the prompt and the image list as state, unless the page passes its own values, which then
 * win. Each change is written to `latest` first, then to the state, then reported to the page.
 * Changes to the images also run through the prompt and its history, so that citations keep up
 * with the labels.
 */
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { type ComposerImage, externalComposerImages, labelReferenceImages } from './composer-image.ts';
import type { ContentProps } from './composer-props.ts';
import { PromptHistory } from './editor/prompt-history.ts';
import { normalizePromptText } from './prompt-text.ts';
import { rewriteImageReferenceTokens } from './reference-tokens.ts';

/**
 * One shared array, since a new one per render would make the `images` memo recompute each time.
 */
const none: readonly never[] = [];

/** Prompt and images of a composer, whether the page holds them or the composer does. */
export function useComposerContent(props: ContentProps) {
  const { promptValue, onPromptChange, imagesValue, onImagesChange, externalImageRefs = none } = props;
  const [keptPrompt, setKeptPrompt] = useState('');
  const [keptImages, setKeptImages] = useState<ComposerImage[]>([]);
  const [history] = useState(() => new PromptHistory());
  const prompt = promptValue ?? keptPrompt;
  const ownImages = imagesValue ?? keptImages;
  const images = useMemo(
    () => [...ownImages, ...externalComposerImages(externalImageRefs)],
    [ownImages, externalImageRefs],
  );

  /** For work that waited: a question to the seller, a file of the asset library. */
  const latest = useRef({ prompt, ownImages, images });
  // Runs after every render, so the ref also takes up values the page has changed.
  useLayoutEffect(() => {
    latest.current = { prompt, ownImages, images };
  });

  const isOwner = imagesValue === undefined;
  // Frees the URLs on unmount. It depends on ownership alone, because a cleanup at each list
  // change would revoke URLs still on show.
  useEffect(() => {
    if (!isOwner) return undefined;
    return () => latest.current.ownImages.forEach(release);
  }, [isOwner]);

  function changePrompt(next: string) {
    if (next === latest.current.prompt) return;
    latest.current.prompt = next;
    setKeptPrompt(next);
    onPromptChange?.(next);
  }

  /** Names the images anew, in the prompt too. */
  function storeImages(next: readonly ComposerImage[]) {
    // The old list must be read before it is replaced: the renaming compares both.
    const old = latest.current.ownImages;
    const labelled = labelReferenceImages(next);
    latest.current.ownImages = labelled;
    setKeptImages(labelled);
    onImagesChange?.(labelled);
    const rename = (text: string) => normalizePromptText(rewriteImageReferenceTokens(text, old, labelled));
    history.rewrite(rename);
    changePrompt(rename(latest.current.prompt));
  }

  function removeImage(image: ComposerImage) {
    // URLs in a list held by the page are left to the page.
    if (isOwner) release(image);
    storeImages(latest.current.ownImages.filter(({ id }) => id !== image.id));
  }

  function clearPrompt() {
    history.keep(prompt);
    changePrompt('');
  }

  return { prompt, ownImages, images, latest, history, changePrompt, clearPrompt, storeImages, removeImage };
}

function release({ url }: ComposerImage) {
  URL.revokeObjectURL(url);
}
