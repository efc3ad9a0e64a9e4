/*
 * Turns an uploaded picture into a pose in two steps, preparation and confirmation. A preparation
 * is a row with a `readyAt` time. No job runs here, and its receipt becomes ready once the clock
 * passes that time. Confirming needs a ready preparation, may take points from the payer's image
 * wallet, and stores a row from which the receipt can be built again. Both steps can be looked up
 * later by the client's request id, within the account that made them.
 */
import { bodyOf, type Ctx, data, type Routes, type ServiceContext, text } from '../app.ts';
import { decimalPoints } from '../points.ts';
import { type PoseRecords, poseCondition, poseRecords, refusePose } from '../pose/pose-records.ts';

const pointsPerPose = 50;
const preparationMs = 3000;

/** Pictures of sellers become poses: the preparation is free, the confirmation may cost points. */
export function mannequinRoutes(app: Routes, { state }: ServiceContext): void {
  // Only the two posting routes ask for this header, the lookups do not. The code after a call
  // relies on `refusePose` not returning.
  const assertContract = (c: Ctx) =>
    c.req.header('x-pose-mannequin-contract') === '2' || refusePose(422, '客户端版本过低', 'CONTRACT_REQUIRED');

  // An unknown id, a deleted picture and a picture of another account all get the same 404.
  const ownAsset = (c: Ctx, id: unknown) =>
    poseRecords(state).assets.find((one) => one.id === id && one.accountId === c.get('account').id && !one.deleted) ??
    refusePose(404, '图片不存在', 'ASSET_NOT_FOUND');

  // The status is worked out anew at each call, so nothing has to update the row when it becomes
  // ready. The condition id is derived from the preparation id and left out until then.
  const preparationReceipt = (row: PoseRecords['preparations'][number]) => {
    const isReady = state.clock.now() >= row.readyAt;
    return {
      ...poseCondition,
      status: isReady ? 'ready' : 'processing',
      preparationId: row.id,
      clientRequestId: row.clientRequestId,
      referenceAssetId: row.assetId,
      chargedPoints: '0.00',
      ...(isReady && { conditionAssetId: `condition-${row.id}` }),
    };
  };
  app.post('/client/pose/mannequin/prepare', async (c) => {
    assertContract(c);
    const { clientRequestId, referenceAssetId } = await bodyOf(c);
    // A request's outcome may set its own delay. The 3000 ms apply only where `delayMs` is
    // undefined, so a delay of 0 makes the preparation ready at once.
    const { delayMs = preparationMs } = c.get('outcome') ?? {};
    // `ownAsset` refuses while the row is still being built, so a wrong picture id leaves no
    // preparation behind.
    const row = {
      id: state.id('pmp_'),
      clientRequestId: text(clientRequestId),
      assetId: ownAsset(c, referenceAssetId).id,
      accountId: c.get('account').id,
      readyAt: state.clock.now() + delayMs,
    };
    poseRecords(state).preparations.push(row);
    state.save();
    return data(c, preparationReceipt(row));
  });
  const findPreparation = (c: Ctx, field: 'id' | 'clientRequestId', value: unknown) =>
    poseRecords(state).preparations.find((row) => row[field] === value && row.accountId === c.get('account').id) ??
    refusePose(404, '处理记录不存在', 'PREPARATION_NOT_FOUND');
  app.get('/client/pose/mannequin/preparations/by-request/:id', (c) =>
    data(c, preparationReceipt(findPreparation(c, 'clientRequestId', c.req.param('id')))),
  );
  app.get('/client/pose/mannequin/preparations/:id', (c) =>
    data(c, preparationReceipt(findPreparation(c, 'id', c.req.param('id')))),
  );

  // The condition id is put together exactly as in `preparationReceipt`. Both must change
  // together, or the two receipts would name different assets for one preparation.
  const confirmationReceipt = (row: PoseRecords['confirmations'][number]) => ({
    ...poseCondition,
    status: 'ready',
    clientRequestId: row.clientRequestId,
    preparationId: row.preparationId,
    referenceAssetId: row.assetId,
    conditionReceiptId: row.receiptId,
    conditionAssetId: `condition-${row.preparationId}`,
    cached: row.cached,
    chargedPoints: decimalPoints(row.points),
  });
  /** Every confirmation of a new picture is charged, also one whose id is known: whoever sends twice pays twice. */
  app.post('/client/pose/mannequin/confirm', async (c) => {
    assertContract(c);
    const { clientRequestId, preparationId } = await bodyOf(c);
    const preparation = findPreparation(c, 'id', preparationId);
    if (state.clock.now() < preparation.readyAt) refusePose(409, '姿势仍在处理', 'PREPARATION_NOT_READY');
    const { confirmations, assets } = poseRecords(state);
    const digestOf = (id: string) => assets.find((asset) => asset.id === id)?.digest;
    // A picture counts as known if a confirmation of another preparation has the same digest, even
    // when it was uploaded again under a new asset id. The preparation's own confirmations are
    // left out, so they alone never make a repeat free.
    const earlier = confirmations.find(
      ({ assetId, preparationId: known }) =>
        digestOf(assetId) === digestOf(preparation.assetId) && known !== preparation.id,
    );
    const { id: accountId, billingId } = c.get('account');
    // The payer is the billing account, which may differ from the account that asks. The
    // confirmation and the charge both carry the asking account's id.
    const payer = state.account(billingId);
    const price = earlier ? 0 : pointsPerPose;
    // This stands before the first write, so a refusal leaves no confirmation and no charge. With
    // 120 image points, a new picture can be confirmed twice, leaving 70 and then 20, and the
    // third attempt is refused.
    if (price > payer.image) refusePose(402, '点数不足，请充值后再试', 'INSUFFICIENT_POINTS');
    // A known picture gets the receipt id of its earlier confirmation, a new one gets a fresh id.
    const row = {
      clientRequestId: text(clientRequestId),
      preparationId: preparation.id,
      assetId: preparation.assetId,
      accountId,
      receiptId: earlier?.receiptId ?? state.id('pm_'),
      cached: earlier !== undefined,
      points: price,
    };
    confirmations.push(row);
    // Free confirmations add no charge row. For paid ones the balance and the charge change
    // together, before the single save below.
    if (price > 0) {
      payer.image -= price;
      state.records.charges.push({
        clientRequestId: `pose:${row.clientRequestId}`,
        taskId: preparation.id,
        accountId,
        wallet: 'image',
        points: price,
        at: state.clock.now(),
        refunded: false,
      });
    }
    state.save();
    return data(c, confirmationReceipt(row));
  });
  app.get('/client/pose/mannequin/confirmations/by-request/:id', (c) => {
    const row = poseRecords(state).confirmations.find(
      ({ clientRequestId, accountId }) => clientRequestId === c.req.param('id') && accountId === c.get('account').id,
    );
    return row ? data(c, confirmationReceipt(row)) : refusePose(404, '确认记录不存在', 'CONFIRMATION_NOT_FOUND');
  });
}
