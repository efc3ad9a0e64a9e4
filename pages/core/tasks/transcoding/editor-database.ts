/** A project of the video editor, as it was left. `Tracks` belong to the editor. */
export interface EditorProjectRecord<Tracks = unknown> {
  projectId: string;
  updatedAt: number;
  tracks: Tracks;
  /** Times are microseconds of the source. */
  sourceInUs: number;
  sourceOutUs: number;
  /** Shares of the frame, from 0 to 1. */
  crop: { x: number; y: number; width: number; height: number };
}

/** Says that a project was changed, and when. It holds nothing of the change. */
interface EditorOperation {
  opId: string;
  projectId: string;
  seq: number;
  kind: 'snapshot';
}

const storeProjects = 'projects';
const storeOperations = 'operations';
export const STORE_EXPORT_JOBS = 'exportJobs';

/** A failure is kept too: a browser that refuses once refuses for as long as the page lives. */
let opened: Promise<IDBDatabase> | undefined;

function openEditorDatabase(): Promise<IDBDatabase> {
  opened ??= new Promise((resolve, reject) => {
    const request = indexedDB.open('pelorin-video-editor', 1);
    request.onupgradeneeded = ({ oldVersion }) => {
      if (oldVersion === 0) createStores(request.result);
    };
    request.onsuccess = () => {
      const database = request.result;
      database.onversionchange = () => database.close();
      resolve(database);
    };
    request.onerror = () => reject(request.error ?? new Error('打开视频编辑器本地数据库失败'));
    request.onblocked = () => reject(new Error('视频编辑器本地数据库升级被其他页面阻塞'));
  });
  return opened;
}

function createStores(database: IDBDatabase): void {
  database.createObjectStore(storeProjects, { keyPath: 'projectId' }).createIndex('updatedAt', 'updatedAt');
  const operations = database.createObjectStore(storeOperations, { keyPath: 'opId' });
  operations.createIndex('projectId', 'projectId');
  operations.createIndex('projectSeq', ['projectId', 'seq'], { unique: true });
  database.createObjectStore(STORE_EXPORT_JOBS, { keyPath: 'id' }).createIndex('projectId', 'projectId');
}

/** Resolves when the change lies in the database. */
async function transact<Result>(
  name: string,
  mode: IDBTransactionMode,
  ask: (store: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result> {
  const database = await openEditorDatabase();
  return new Promise((resolve, reject) => {
    const transaction = database.transaction(name, mode);
    const request = ask(transaction.objectStore(name));
    request.onerror = () => reject(request.error ?? new Error('数据库请求失败'));
    transaction.oncomplete = () => resolve(request.result);
    transaction.onerror = () => reject(transaction.error ?? new Error('数据库事务失败'));
    transaction.onabort = () => reject(transaction.error ?? new Error('数据库事务已中止'));
  });
}

export const loadEditorProject = <Tracks>(projectId: string) =>
  transact<EditorProjectRecord<Tracks> | undefined>(storeProjects, 'readonly', (store) => store.get(projectId));

export const saveEditorProject = async (project: EditorProjectRecord): Promise<void> =>
  void (await transact(storeProjects, 'readwrite', (store) => store.put(project)));

/** Fails when the project has one of the same moment already. */
export const appendEditorOperation = async (operation: EditorOperation): Promise<void> =>
  void (await transact(storeOperations, 'readwrite', (store) => store.add(operation)));

export async function recordExportJob(size: number): Promise<void> {
  const createdAt = Date.now();
  const job = { id: `job_${createdAt.toString(36)}`, projectId: 'current', size, createdAt };
  await transact(STORE_EXPORT_JOBS, 'readwrite', (store) => store.put(job));
}
