/*
 * Tells what the video models can do and runs motion transfer from order to result. A client reads
 * the options, submits an order and then asks for its task by id. Submitting marks the task with
 * the route motion, and the lookup relies on that mark.
 */
import { motionTransferContract } from '../../pages/core/contracts/video/motion-transfer/capability.ts';
import { bodyOf, data, type Routes, refuse, type ServiceContext } from '../app.ts';
import { startTask } from '../generation-tasks.ts';
import { acceptedReply, taskReply } from '../older-task-replies.ts';
import { motionModel, omniModel, tierModel } from '../video-models.ts';
import { orderedMotion } from '../video-orders.ts';

const motionRoot = '/client/generation/video-runninghub-motion';

/** What the video models can do, and the one of them that has routes of its own. */
export function videoRoutes(app: Routes, context: ServiceContext): void {
  app.get('/client/video/capabilities', (c) => c.json({ success: true, models: [omniModel, tierModel, motionModel] }));

  // The client names the version of the contract that it was built for. Any other, or none, is
  // refused, so it does not get options that it may misread.
  app.get(`${motionRoot}/options`, (c) =>
    c.req.query('contract') === motionTransferContract.contract_version
      ? data(c, motionModel)
      : refuse(422, '不支持的接口版本'),
  );

  app.post(`${motionRoot}/submit`, async (c) => {
    const body = await bodyOf(c);
    // What is derived from the order is spread last and would win over a field of the same name
    // above.
    const task = startTask(context, c, {
      route: 'motion',
      clientRequestId: String(body.client_request_id),
      workspace: 'video',
      businessMode: String(body.business_mode),
      body,
      ...orderedMotion(body),
    });
    return c.json(acceptedReply(task));
  });

  // A task of another account or of another route gets the same 404 as an unknown id.
  app.get(`${motionRoot}/tasks/:id`, (c) => {
    const task = context.state.records.tasks.find(
      (one) => one.route === 'motion' && one.id === c.req.param('id') && one.accountId === c.get('account').id,
    );
    return task ? c.json(taskReply(context, task)) : refuse(404, '任务不存在');
  });
}
