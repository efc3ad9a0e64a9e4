import { builtInServiceAddress } from '../../../bridge/cloud.ts';

export const clientVersion = '2.2.015';
export const clientEditionLabel = '正式版';

/** Fixed when the pages are built; the host reads the same setting at run time. */
export const apiBaseUrl: string = (import.meta.env?.PLRN_API_BASE_URL || builtInServiceAddress).replace(/\/+$/, '');

/** Names the account in the top bar while the sign-in record has no name. */
export const previewAccount = { kind: 'child', displayName: 'UI预览子账号' };
