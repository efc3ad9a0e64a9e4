/*
 * Keeps the templates of each account so that several clients can hold the same set. Each route
 * starts from the rows of the signed-in account, so the id of somebody else's template is answered
 * like an unknown one. Edits and deletions pass through one helper that raises the revision,
 * stamps the time and saves. A deletion only marks its row, which stays in the list so that other
 * clients can learn of it.
 */
import { bodyOf, type Ctx, data, type Routes, refuse, type ServiceContext, text } from '../app.ts';
import type { StoredTemplateRow } from '../records.ts';

const editable = ['name', 'payload', 'asset_scope', 'asset_urls', 'protected_template'];
const creatable = ['client_template_id', 'business_mode', 'group', 'workspace', ...editable];

/** The client must send exactly these fields, each of the right kind. */
function fieldsOf(body: Record<string, unknown>, names: readonly string[]): Record<string, unknown> {
  // Unknown keys are named first, then missing ones. A body with an extra colour and without
  // payload is refused with both names in that order.
  const wrong = [
    ...Object.keys(body).filter((key) => !names.includes(key)),
    ...names.filter((name) => !(name in body)),
  ];
  if (wrong.length > 0) refuse(422, `模板字段不正确：${wrong.join('、')}`);
  const { name, payload, asset_scope: scope, protected_template: isProtected } = body;
  const isPayload = typeof payload === 'object' && payload !== null && !Array.isArray(payload);
  if (!text(name) || !isPayload || !Array.isArray(scope) || typeof isProtected !== 'boolean') {
    refuse(422, '模板内容不正确');
  }
  return body;
}

export function templateRoutes(app: Routes, { state }: ServiceContext): void {
  const own = (c: Ctx) => state.records.templates.filter((row) => row.accountId === c.get('account').id);
  const named = (c: Ctx): StoredTemplateRow =>
    own(c).find((row) => row.id === c.req.param('id')) ?? refuse(404, '模板不存在');
  // The time of the last change can serve as the time of deletion because a deleted row changes no
  // more: a patch is refused and a second deletion does nothing.
  const template = ({ id, revision, updatedAt, deleted, fields }: StoredTemplateRow) => ({
    id,
    revision,
    ...fields,
    updated_at: updatedAt,
    deleted_at: deleted ? updatedAt : null,
  });
  // Writes into the row itself, since that object is the one held in the records. The new revision
  // and time come last, so the given changes cannot override them.
  const change = (row: StoredTemplateRow, changes: Partial<StoredTemplateRow>) => {
    Object.assign(row, changes, { revision: row.revision + 1, updatedAt: state.clock.iso() });
    state.save();
  };

  const list = (c: Ctx) => data(c, { templates: own(c).map(template), server_time: state.clock.iso() });
  app.get('/client/templates', list);
  app.post('/client/templates/sync', list);

  app.post('/client/templates', async (c) => {
    const fields = fieldsOf(await bodyOf(c), creatable);
    const clientId = text(fields.client_template_id);
    if (!clientId || !['domestic', 'cross'].includes(text(fields.business_mode))) refuse(422, '模板内容不正确');
    // A creation whose reply was lost comes again. What was deleted since then stays so.
    let row = own(c).find((known) => known.fields.client_template_id === clientId);
    if (!row) {
      const now = state.clock.iso();
      row = {
        id: state.id('template-'),
        accountId: c.get('account').id,
        revision: 1,
        updatedAt: now,
        deleted: false,
        fields: { ...fields, created_at: now },
      };
      state.records.templates.push(row);
      state.save();
    }
    return data(c, { template: template(row) });
  });

  app.patch('/client/templates/:id', async (c) => {
    // The revision is taken out here, or it would be stored among the template's own fields.
    const { revision, ...fields } = fieldsOf(await bodyOf(c), [...editable, 'revision']);
    const row = named(c);
    if (row.deleted) refuse(404, '模板不存在');
    // Two clients may both hold revision 3. The first patch makes it 4, and the second, still
    // sending 3, gets 409 instead of overwriting the first.
    if (revision !== row.revision) refuse(409, '模板版本已变化，请重新同步');
    // Merging keeps what a patch may not send, such as client_template_id, by which a repeated
    // creation is recognised.
    change(row, { fields: { ...row.fields, ...fields } });
    return data(c, { template: template(row) });
  });

  app.delete('/client/templates/:id', (c) => {
    const row = named(c);
    if (!row.deleted) change(row, { deleted: true });
    return data(c, { success: true });
  });
}
