/*
 * Renders the settings in a real browser over a designer from the fixture and checks the format
 * and tier selects. What they show is compared with what the requests ask for, or with a state in
 * which the service hasn't answered yet.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { legacySubmission } from '../../core/api/legacy-generation/dispatch.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { initialWorkflowView } from '../../core/tasks/image-requests/workflow-run.ts';
import { render } from '../../ui/render.fixture.ts';
import { designerPage, fill } from './designer.fixture.ts';
import { setModelLabel, setModelOptions } from './set-choices.ts';
import { SetSettings } from './set-settings.tsx';

test.each(setModelOptions)(
  'png can be chosen where the requests of %s ask for it, and is not forgotten',
  async (model) => {
    const { sentOlder, ...designer } = designerPage();
    const work = designer.open();
    await designer.pass(1);
    fill(work, { count: 1 });
    render(<SetSettings work={work} businessMode="domestic" />);
    const models = page.getByLabelText('模型');
    const format = page.getByLabelText('格式');
    // Png is chosen under a model that takes it, before the switch to the model being tested.
    await models.selectOptions('Ombrix2.0');
    await format.selectOptions('png');
    await models.selectOptions(setModelLabel(model));
    await Promise.all([work.startSetGeneration(), designer.pass(30)]);
    // On the newer road the request is kept with the image's record; for the older models it is
    // built from what was sent.
    const asked = isOnNewerRoad(model) ? designer.set().images[0]?.regenerateRequest : sentOlder.map(legacySubmission);
    // The expectation comes from the request itself, not from a list of models, so select and
    // request can't drift apart unnoticed. The pattern also matches longer keys that end in
    // format.
    const isAsked = /format":"png/.test(JSON.stringify(asked));
    await expect.element(format).toHaveTextContent(isAsked ? 'png' : '由模型决定');
    expect(format.element()).toHaveProperty('disabled', !isAsked);
    // Going back shows that the state kept png while the select may have shown something else.
    await models.selectOptions('Ombrix3.0');
    await expect.element(format).toHaveValue('png');
  },
);

test('a restored tier stands there as it is until the service has said what it offers', async () => {
  const designer = designerPage();
  const work = designer.open();
  await designer.pass(1);
  work.changeSetModel('image_gpt_2_5');
  work.changeChoice({ resolution: '2K' });
  // Puts the capability back to how it is before any answer.
  work.view.setState({ perImageWorkflow: initialWorkflowView });
  render(<SetSettings work={work} businessMode="domestic" />);
  // The text of a select is that of its options together, so this allows 2K and nothing else, not
  // even a note that the model lacks it.
  await expect.element(page.getByLabelText('分辨率')).toHaveTextContent(/^(2K)+$/);
});
