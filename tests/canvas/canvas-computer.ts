import { setTimeout as pause } from 'node:timers/promises';
import { createCanvasWorkspace, type WorkspaceSetup } from '../../pages/canvas/workspace/create-workspace.ts';
import type { CanvasWorkspace } from '../../pages/canvas/workspace/workspace.ts';
import { type ApiClient, createApiClient } from '../../pages/core/api/client/create-client.ts';
import { beginAccountScope } from '../../pages/core/base/account-scope.ts';
import type { BusinessMode } from '../../pages/core/base/business-mode.ts';
import { memoryStorage } from '../../pages/core/tasks/store/memory-storage.fixture.ts';
import type { Service } from '../../service/service.ts';
import { until } from '../program/until.ts';
import { signedInClient } from '../service-client/signed-in-client.ts';

const upload = async (_client: unknown, file: File) => ({
  url: `https://cdn.example/${file.name}`,
  assetId: `asset-${file.name}`,
});

/** How often a card is looked at. */
const glance = 5;

/** Asks the service without a connection, for tests with very many requests. */
export async function directClient(service: Service): Promise<ApiClient> {
  await signedInClient(service);
  const accessToken = service.state.records.sessions.at(-1)?.token ?? '';
  const fetch = (...request: ConstructorParameters<typeof Request>) => service.answer(new Request(...request));
  return createApiClient({ accessToken, network: { fetch } });
}

/** A computer whose page store outlives the program, and a canvas on it. Workspace and service are the real ones. */
export async function canvasComputer(service: Service, outputDir = () => '', signedIn?: ApiClient) {
  const storage = memoryStorage();
  const client = signedIn ?? (await signedInClient(service));
  const { id: canvasId } = (await client.createCanvas({ title: '春季上新' })) as { id: string };
  let quotaChanges = 0;

  /** The program's time and the service's run together, as fast as the test wants. */
  const clock = {
    now: service.clock.now.bind(service.clock),
    async pause(ms: number) {
      const until = service.clock.now() + ms;
      while (service.clock.now() < until) await pause(glance);
    },
  };
  let account = beginAccountScope({ actor_user_id: 1001 });

  const closings = new Map<CanvasWorkspace, () => void>();

  /** As the seller finds it, before it has loaded. */
  function beginToOpen(
    apiClient = client,
    parts: Partial<WorkspaceSetup['parts']> = {},
    businessMode: BusinessMode = 'domestic',
    openedId = canvasId,
  ): CanvasWorkspace {
    const opened = createCanvasWorkspace({
      account,
      apiClient,
      canvasId: openedId,
      businessMode,
      parts: { store: () => storage, clock, upload, ...parts },
      page: () => ({
        outputDir: outputDir(),
        isSignedIn: true,
        onQuotaChanged: () => {
          quotaChanges += 1;
        },
        onOpenAgent: () => {},
        onOpenVideoTools: () => {},
      }),
    });
    opened.open();
    closings.set(opened.workspace, opened.close);
    return opened.workspace;
  }

  /** A second window on the same canvas, or the first. */
  async function open(...setup: Parameters<typeof beginToOpen>): Promise<CanvasWorkspace> {
    const workspace = beginToOpen(...setup);
    const { document } = workspace;
    await until(() => document.getState().record && document.getState().models);
    return workspace;
  }

  /** It dies with everything that it had not stored. */
  function endProgram(): void {
    account = beginAccountScope({ actor_user_id: 1001 });
  }

  /** Lets time pass in steps in which the program can act. */
  async function pass(minutes: number): Promise<void> {
    for (let step = 0; step < minutes * 4; step += 1) {
      service.clock.advance(15_000);
      await pause(glance * 8);
    }
  }

  return {
    client,
    canvasId,
    storage,
    open,
    beginToOpen,
    leave: (workspace: CanvasWorkspace) => closings.get(workspace)?.(),
    quotaChanges: () => quotaChanges,
    charges: () => service.state.records.charges,

    endProgram,
    /** Ends the program and starts it again. */
    restart(...setup: Parameters<typeof open>): Promise<CanvasWorkspace> {
      endProgram();
      return open(...setup);
    },

    pass,
    /** On a busy machine the program acts less often in the same time. */
    async passUntil(holds: () => boolean): Promise<void> {
      while (!holds()) await pass(0.25);
    },
  };
}

export type CanvasComputer = Awaited<ReturnType<typeof canvasComputer>>;

export const cardOf = ({ document }: CanvasWorkspace, id: string) => {
  const node = document.getState().nodeById.get(id);
  if (!node) throw new Error(`There is no card ${id}`);
  return node;
};

export const noticeOf = ({ document, screen }: CanvasWorkspace) =>
  document.getState().error || document.getState().notice || screen.getState().notice;

/** Presses 生成 with an instruction. */
export function generate(canvas: CanvasWorkspace, id: string, prompt = '放在晨光里'): Promise<void> {
  const node = cardOf(canvas, id);
  const { payload, images } = canvas.draftOf(node);
  return canvas.submitGeneration(id, { ...payload, prompt, prompt_text: prompt }, images);
}
