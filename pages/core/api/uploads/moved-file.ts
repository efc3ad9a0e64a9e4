import { Refusal } from '../../base/refusal.ts';

/** Once its upload has begun, a file that can't be read any more looks like a lost connection. */
export async function refuseMovedFile(file: File): Promise<void> {
  const firstByte = file.slice(0, 1).arrayBuffer();
  await firstByte.catch((cause: unknown) => {
    throw new Refusal(`文件已被移动或修改，请重新选择：${file.name}`, { cause });
  });
}

/** For what the service has already: that shows a retouched file as it was. One that was only moved since still goes. */
export async function refuseChangedFile(file: File): Promise<void> {
  await refuseMovedFile(file).catch((refusal: unknown) => {
    const { cause } = refusal as Refusal;
    if (!(cause instanceof DOMException && cause.name === 'NotFoundError')) throw refusal;
  });
}
