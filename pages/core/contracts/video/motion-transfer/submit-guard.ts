/** One for each page, owned by the page: while it is locked, a submission is on its way. */
export interface SubmitLock {
  locked: boolean;
}

/** An unchanged request keeps its id, so that the service recognises a repeated submission. */
export interface RequestIdentity {
  /** The caller's canonical text of everything that the request asks for. */
  signature: string;
  clientRequestId: string;
}

export function tryLockSubmit(lock: SubmitLock): boolean {
  if (lock.locked) return false;
  lock.locked = true;
  return true;
}

export function releaseSubmitLock(lock: SubmitLock): void {
  lock.locked = false;
}

/** False while the same request is already on its way. */
export function claimRequestSignature(claimed: Set<string>, signature: string): boolean {
  const text = requiredSignature(signature);
  if (claimed.has(text)) return false;
  claimed.add(text);
  return true;
}

export function releaseRequestSignature(claimed: Set<string>, signature: string): void {
  claimed.delete(signature.trim());
}

export function requestIdentityForSignature(
  previous: RequestIdentity | null,
  signature: string,
  makeClientRequestId: () => string,
): RequestIdentity {
  const text = requiredSignature(signature);
  if (previous?.signature === text && previous.clientRequestId.trim()) return previous;
  const clientRequestId = makeClientRequestId().trim();
  if (!clientRequestId) throw new Error('client_request_id_required');
  return { signature: text, clientRequestId };
}

function requiredSignature(signature: string): string {
  const text = signature.trim();
  if (!text) throw new Error('signature_required');
  return text;
}
