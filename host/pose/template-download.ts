/*
 * Finds a template by its id in the service's paged lists and then reads its preview from the
 * storage. The list of mannequins is asked first, the general one second, and the entry found
 * supplies a signed address that is checked before use. The account is checked again around the
 * waits, so a picture isn't handed over after a sign-out. The token goes to the service only; the
 * storage gets nothing but the address.
 */
import { fieldsOf } from '../bridge/read-arguments.ts';
import { bareContentType, detectImageExtension } from '../files/media-type.ts';
import { storedObjectAddress } from './storage-address.ts';
import {
  asAccount,
  isPoseId,
  mostImageBytes,
  type PoseTransferContext,
  readBounded,
  readOnce,
  recordIn,
} from './transfer.ts';

const mostListBytes = 512 * 1024;
const itemsPerPage = 50;
/**
 * With 50 items a page, a list is followed through 1,000 items at most.
 */
const mostPages = 20;
const previewObject = /^\/dwen\/pose\/templates\/effect\/[0-9a-f]{32}\.webp$/;

/** The picture that shows what a pose of the service's library does, as a WebP file. */
export async function downloadPoseTemplate(request: unknown, context: PoseTransferContext): Promise<Uint8Array> {
  const { templateId } = fieldsOf(request);
  if (!isPoseId(templateId)) throw new Error('POSE_TEMPLATE_ID_INVALID');
  // A template that is missing or switched off among the mannequins gets a second chance in the
  // general list. A list that is invalid throws instead and ends the search.
  const template = (await findTemplate(templateId, context, 'mannequin')) ?? (await findTemplate(templateId, context));
  if (!template) throw new Error('POSE_TEMPLATE_NOT_FOUND');
  return readPreview(template.effectPreviewUrl, context);
}

/** Looks through one of the service's lists. Nothing when the template isn't in it, or is switched off there. */
async function findTemplate(templateId: string, context: PoseTransferContext, conditionKind?: 'mannequin') {
  // Cursors already followed. One that comes back would lead round in a circle.
  const seen = new Set<string>();
  let cursor: string | undefined;
  for (let page = 1; page <= mostPages; page += 1) {
    const query = new URLSearchParams({
      limit: String(itemsPerPage),
      ...(conditionKind && { conditionKind }),
      ...(cursor && { cursor }),
    });
    context.assertCurrent();
    const response = await context.fetch(`${context.baseUrl}/client/pose/templates?${query}`, {
      ...readOnce,
      headers: asAccount(context),
      signal: context.signal,
    });
    // A service that knows no mannequins yet.
    if (conditionKind && page === 1 && [400, 422].includes(response.status)) {
      // The body isn't read, so it is cancelled to let go of the connection.
      await response.body?.cancel();
      return undefined;
    }
    const list = recordIn(await readBounded(response, mostListBytes, 'POSE_TEMPLATE'));
    context.assertCurrent();
    const { items, nextCursor } = list ?? {};
    if (!Array.isArray(items) || items.length > itemsPerPage) throw new Error('POSE_TEMPLATE_LIST_INVALID');
    const found = items.map(fieldsOf).find((item) => item.templateId === templateId);
    // Only an explicit `false` switches a template off; an entry without the field counts as
    // enabled.
    if (found) return found.enabled === false ? undefined : found;
    // A missing cursor and a null one both mean that this was the last page.
    if ((nextCursor ?? null) === null) return undefined;
    if (typeof nextCursor !== 'string' || !/^\d{1,10}$/.test(nextCursor) || seen.has(nextCursor)) break;
    seen.add(nextCursor);
    cursor = nextCursor;
  }
  // Reached by a cursor that is malformed or repeated, and by a list that still names a next page
  // after the twentieth. An unfinished search is thus an error, not a template that doesn't exist.
  throw new Error('POSE_TEMPLATE_LIST_INVALID');
}

async function readPreview(url: unknown, { storageDomain, assertCurrent, fetch, signal }: PoseTransferContext) {
  const address = storedObjectAddress(url, storageDomain, previewObject);
  // Covers an address that was refused as well as one without a signature.
  if (!address?.searchParams.get('x-oss-signature')) throw new Error('POSE_TEMPLATE_URL_INVALID');
  assertCurrent();
  const response = await fetch(address.href, { ...readOnce, signal });
  if (bareContentType(response.headers.get('content-type') ?? '') !== 'image/webp') {
    await response.body?.cancel();
    throw new Error('POSE_TEMPLATE_MIME_INVALID');
  }
  const bytes = await readBounded(response, mostImageBytes, 'POSE_TEMPLATE');
  assertCurrent();
  // The header alone doesn't decide: the bytes must be WebP too, whose opening `RIFF`, size and
  // `WEBP` take 12 bytes.
  if (bytes.length < 12 || detectImageExtension(bytes) !== 'webp') throw new Error('POSE_TEMPLATE_IMAGE_INVALID');
  return bytes;
}
