import type { PoseDepthResult } from '../../bridge/pose.ts';
import { bytesOf, fieldsOf } from '../bridge/read-arguments.ts';
import { encodeGrayPng } from '../images/png-writer.ts';
import { depthSize, rgbToNchw } from './depth-pixels.ts';
import type { DepthService } from './depth-service.ts';
import { assessPose, inspectPoseBytes } from './inspect-pose.ts';

interface Model {
  infer: DepthService['infer'];
  modelSha256(): Promise<string>;
}

/** What the bridge offers about a picture of a pose. */
export function createPoseDepthBridge({ infer, modelSha256 }: Model) {
  const inspect = (request: unknown) => {
    const { bytes, width, height } = fieldsOf(request);
    return inspectPoseBytes(bytes, { width, height });
  };
  return {
    inspect,
    assess: (request: unknown) => assessPose(fieldsOf(request).poses),
    /** The page has scaled the picture to `rgb`: the host decodes none. */
    async prepareDepth(request: unknown): Promise<PoseDepthResult> {
      const { width, height, inputWidth, inputHeight, rgb } = fieldsOf(request);
      const { sha256: imageSha256 } = inspect(request);
      const size = depthSize(width, height);
      if (inputWidth !== size.width || inputHeight !== size.height) throw new Error('深度输入尺寸不符');
      const depth = await infer({ input: rgbToNchw(bytesOf(rgb), size), ...size });
      if (depth.gray.length !== depth.width * depth.height) throw new Error('深度输出尺寸不符');
      const pngBytes = new Uint8Array(encodeGrayPng(depth.gray, depth));
      return {
        imageSha256,
        modelSha256: await modelSha256(),
        pngBytes,
        width: depth.width,
        height: depth.height,
      };
    },
  };
}
