import { setTimeout as pause } from 'node:timers/promises';
import { ask } from '../../service/ask.ts';
import { startService } from '../../service/service.ts';
import { ImagePage } from '../../tests/images/image-page.ts';
import { launchProgram } from '../../tests/program/launch.ts';

const submitPath = 'generation-v2/submit';
const taskPath = 'generation-v2/tasks/';

/** Making an image in the running program. Bare is what host, browser and service take for the same by themselves. */
export async function prepare() {
  const service = await startService({ samples: 'service/samples' });
  // Longer than any reply takes: one that brought the image itself would leave nothing to ask for.
  service.state.taskMs = 300;
  const program = await launchProgram({ service, entry: 'dist/host/chromium.js' });
  const images = new ImagePage(program);
  const { page } = images;
  await images.open();
  await images.fill({ model: 'Ombrix3.5', count: 1 });

  /** Resolves once a request for the path has come. Its reply is held back until `release`. */
  const holdNext = (path) => {
    service.faults.order({ path, kind: 'hold-reply' });
    return async () => {
      while (service.faults.list().length > 0) await pause(1);
    };
  };
  const untilDone = async () => {
    service.clock.advance(service.state.taskMs);
    service.faults.release();
    while ((await images.cards('生成中').count()) + (await images.cards('提交中').count()) > 0) await pause(20);
  };

  const press = async () => {
    const arrived = holdNext(submitPath);
    await images.generate();
    await arrived();
  };
  const sendOnly = async () => {
    const arrived = holdNext(submitPath);
    const sent = page.evaluate((path) => {
      const url = `https://api.pelorin.example/client/${path}`;
      return window.pelorin.apiRequest({ method: 'POST', url, headers: {}, body: '{}' });
    }, submitPath);
    await arrived();
    service.faults.release();
    await sent;
  };

  let result = '';
  const pressAndWaitForLastReply = async () => {
    await untilDone();
    // The first query follows at once. It is to find the image done, or the pause before the next one would be measured.
    service.faults.order({ path: taskPath, kind: 'late', ms: service.state.taskMs });
    const asked = holdNext(taskPath);
    await images.generate();
    await asked();
    await pause(2 * service.state.taskMs);
    result = `https://media.pelorin.example/${service.state.records.tasks.at(-1).id}-0.png`;
    // The service draws it when somebody first asks for it.
    await ask(service, result);
  };
  const showResult = async () => {
    const before = await images.pictures();
    service.faults.release();
    while ((await images.pictures()) === before) await pause(1);
  };
  const showOnly = () =>
    page.evaluate((src) => Object.assign(new Image(), { src }).decode(), `${result}?${performance.now()}`);

  await pressAndWaitForLastReply();
  await showResult();
  return {
    measurements: [
      { name: 'button until the request has left', before: untilDone, own: press, bare: sendOnly },
      { name: 'last reply until the picture', before: pressAndWaitForLastReply, own: showResult, bare: showOnly },
    ],
    async cleanUp() {
      service.faults.clear();
      await program.closeWindow();
      await service.stop();
    },
  };
}
