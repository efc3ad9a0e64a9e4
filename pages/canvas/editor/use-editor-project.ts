/*
 * Holds the tracks, the kept span and the crop as state and, for a file, reads them from the
 * editor database and saves them there. Reading comes first: nothing is saved until `isRead` is
 * set. After that, a change is written once 800 ms have passed without another. `settled`
 * remembers the project object that needs no saving, and is compared by identity, not by content.
 */
import { useEffect, useRef, useState } from 'react';
import {
  appendEditorOperation,
  loadEditorProject,
  saveEditorProject,
} from '../../core/tasks/transcoding/editor-database.ts';
import { type CropRect, type EditorTrack, wholeFrame } from './editor-tracks.ts';

export interface EditorProject {
  tracks: readonly EditorTrack[];
  sourceInUs: number;
  sourceOutUs: number;
  crop: CropRect;
}

const saveAfterMs = 800;

const newProject = (durationUs: number): EditorProject => ({
  tracks: [],
  sourceInUs: 0,
  sourceOutUs: durationUs,
  crop: wholeFrame,
});

/**
 * The padding is for fractions with few digits: 0.5 is `0.i` in base 36, which gives `i000`.
 */
const randomMark = () => Math.random().toString(36).slice(2, 6).padEnd(4, '0');

/**
 * The project is written before the operation is recorded, so a failed write leaves no entry
 * behind. Both carry the same time.
 */
async function save(projectId: string, project: EditorProject): Promise<void> {
  const now = Date.now();
  await saveEditorProject({ ...project, projectId, updatedAt: now });
  const opId = `op_${now.toString(36)}_${randomMark()}`;
  await appendEditorOperation({ opId, projectId, seq: now, kind: 'snapshot' });
}

/** The work on one file, found again when the file is opened again. Without a file nothing is kept. */
export function useEditorProject(file: File | undefined, durationUs: number) {
  const [project, setProject] = useState(() => newProject(durationUs));
  /** What lies in the database, or is no change of the seller's. */
  const settled = useRef(project);
  const [isRead, setRead] = useState(false);
  // Name, size and time of the last change stand for the file; its content is not read. The id is
  // empty without a file or while the duration is 0, which turns off both reading and saving.
  const projectId = file && durationUs > 0 ? `proj_${file.name}_${file.size}_${file.lastModified}` : '';

  useEffect(() => {
    // Cleared by the cleanup, so a late answer for an earlier file or duration is dropped.
    let isWanted = true;
    const begin = (begun: EditorProject) => {
      if (!isWanted) return;
      settled.current = begun;
      setProject(begun);
      setRead(true);
    };
    setRead(false);
    const fresh = newProject(durationUs);
    setProject(fresh);
    if (projectId) {
      loadEditorProject<readonly EditorTrack[]>(projectId).then(
        (stored) => begin({ ...fresh, ...stored }),
        () => begin(fresh),
      );
    }
    return () => {
      isWanted = false;
    };
  }, [projectId, durationUs]);

  useEffect(() => {
    // The defaults must never take the place of what was stored.
    if (!projectId || !isRead || project === settled.current) return undefined;
    const timer = setTimeout(() => {
      settled.current = project;
      save(projectId, project).catch(() => {});
    }, saveAfterMs);
    // Each further change cancels the waiting save, so a drag is written once, after it has come
    // to rest.
    return () => clearTimeout(timer);
  }, [projectId, isRead, project]);

  // Merges into the latest state, so two partial changes in a row do not undo each other.
  const change = (changes: Partial<EditorProject>) => setProject((now) => ({ ...now, ...changes }));
  return { ...project, change };
}
