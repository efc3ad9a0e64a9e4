/*
 * Brings photos into the designer's list from picked files, as a replacement for one photo, or
 * from the library. The three ways run their work through `upload`, which lets one run at a time
 * and turns errors into a message. Pictures are uploaded, or recognised as known to the service,
 * before the list is touched, so a failure leaves it as it was. After waiting, the code asks
 * `base.isWanted()` again and drops the result if the page no longer wants it.
 */
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { isHttpUrl } from '../../core/base/http-url.ts';
import { readFirstText } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { fileSignature } from '../../core/tasks/draft-keys.ts';
import type { UploadedFile } from '../../core/tasks/uploads/upload-files.ts';
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';
import { readAssetAsFile } from '../../forms/assets/read-asset.ts';
import { acceptedImageFiles, pictureAccept } from '../../forms/images/picked-pictures.ts';
import { takeFiles } from '../../forms/images/take-files.ts';
import type { DesignerBase } from './designer-base.ts';
import { mostMaterials, productsOf, type SetMaterial } from './materials.ts';
import type { PageChoices } from './page-choices.ts';

/** What an upload or the library tells of a picture. */
type Picture = Pick<SetMaterial, 'asset_id' | 'image_id' | 'url' | 'preview_url'>;

/** The ways in which photos come to the page. They are with the service before anything names them. */
export function createAddMaterials(base: DesignerBase, { updateMaterials }: PageChoices) {
  const say = base.sayOfPhotos;
  // A function, so that each use sees the list as it is then and not as it was when the page
  // opened.
  const materials = () => base.state().materials;

  /** One upload at a time. What goes wrong is shown where it began; the photos stay as they were. */
  async function upload(work: () => Promise<void>, tell: (message: string) => void = say): Promise<void> {
    // A second call ends here without a word: neither `work` nor `tell` is called.
    if (base.state().isUploading) return;
    // Set before the first await, so that a second call in the same moment already finds it.
    base.set({ isUploading: true });
    tell('');
    try {
      await work();
    } catch (error) {
      if (base.isWanted()) tell(messageForSeller(error, '素材上传失败，请稍后重试'));
    }
    // Reached after a failure too, even one that is no longer told; otherwise no further upload
    // could start.
    base.set({ isUploading: false });
  }

  async function uploadSetMaterial(file: File, role: string): Promise<Picture> {
    const kind = role === 'product' ? 'product' : 'reference';
    // The ids are asked for because `uploadedMaterialRef` refuses a picture that has neither of
    // them.
    const [picture] = await base.upload(base.apiClient, [file], kind, { includeAssetIds: true });
    return uploadedMaterialRef(picture);
  }

  const ofFile = (file: File, picture: Picture) => ({
    ...picture,
    file,
    fileName: file.name,
    signature: JSON.stringify(fileSignature(file)),
  });

  // Refuses before anything is uploaded, and a batch is taken whole or not at all. With 2 photos
  // in the list and 4 picked, 4 is more than the room of 3, so none is added.
  async function uploadMaterials(files: readonly File[], role: string): Promise<void> {
    const { taken, leftOut } = takeFiles(files, pictureAccept);
    const count = materials().length;
    const room = mostMaterials - count;
    if (!base.session()?.access_token) say('请先登录Pelorin');
    else if (taken.length === 0) say(`请上传 JPG、PNG 或 WEBP 图片，最多 ${mostMaterials} 张`);
    else if (taken.length > room) say(`最多 ${mostMaterials} 张图片，当前已有 ${count} 张，还可添加 ${room} 张`);
    else await upload(() => addFiles(taken, role, leftOut));
  }

  async function addFiles(files: readonly File[], role: string, leftOut: string): Promise<void> {
    // Looks at the list and not just at the wanted role: while there is no product, the first file
    // becomes one even if offered as a reference.
    const isProduct = role === 'product' || productsOf(materials()).length === 0;
    // One time serves the whole batch and the place tells its files apart, as in `upload-1000-0`
    // and `upload-1000-1`.
    const now = base.clock.now();
    const roleOf = (place: number) => (isProduct && place === 0 ? 'product' : 'reference');
    // The uploads run side by side but keep the order of the files. One failure rejects them all,
    // and nothing is added.
    const added = await Promise.all(
      files.map(async (file, place): Promise<SetMaterial> => {
        const own = { id: `upload-${now}-${place}`, token: '', label: '', role: roleOf(place) };
        return { ...own, ...ofFile(file, await uploadSetMaterial(file, own.role)) };
      }),
    );
    if (!base.isWanted()) return;
    // Works on the list of this moment, so a photo removed during the upload does not come back.
    updateMaterials((list) => [...list, ...added]);
    say(`已上传 ${added.length} 张图片`, leftOut);
  }

  async function replaceMaterial({ id, role }: SetMaterial, files: readonly File[]): Promise<void> {
    // Only the first accepted file is used; others are ignored.
    const [file] = acceptedImageFiles(files);
    if (!file) {
      say('替换图片仅支持 JPG、PNG 或 WEBP');
      return;
    }
    await upload(async () => {
      const picture = ofFile(file, await uploadSetMaterial(file, role));
      if (!base.isWanted()) return;
      // Found by id, so the place is kept even if the list has moved. The entry is written anew
      // from named fields, so an old thumbnail does not outlive its picture.
      updateMaterials((list) =>
        list.map((old) =>
          old.id === id ? { id, token: old.token, label: old.label, role: old.role, ...picture } : old,
        ),
      );
      say('已替换图片');
    });
  }

  /** Gives the reason why nothing was added. */
  async function addLibraryMaterials(assets: readonly LibraryAsset[]): Promise<string> {
    // Counted before any upload: 4 photos and 2 entries make 6, which is over 5.
    if (materials().length + assets.length > mostMaterials) return `最多 ${mostMaterials} 张图片，请减少选择数量`;
    // What the caller gets if another upload is running, because `upload` then never calls `tell`.
    // Once it starts, it tells '' and this is cleared.
    let problem = '正在上传素材，请稍候';
    const tell = (message: string) => {
      problem = message;
    };
    await upload(async () => {
      const added: SetMaterial[] = [];
      // One after the other, because the role of each entry depends on those before it.
      for (const asset of assets) {
        // Counts the entries gathered so far as well, so that only the first of them becomes the
        // product of a list that had none.
        const isFirst = productsOf([...materials(), ...added]).length === 0;
        added.push(await materialOfAsset(asset, isFirst ? 'product' : 'reference'));
        if (!base.isWanted()) return;
      }
      updateMaterials((list) => [...list, ...added]);
      say(`已从资产库添加 ${added.length} 张图片`);
    }, tell);
    return problem;
  }

  async function materialOfAsset(asset: LibraryAsset, role: string): Promise<SetMaterial> {
    const id = `library-${asset.id}`;
    const fileName = asset.originalFileName || asset.name;
    const picture = knownPicture(asset) ?? (await uploadAsset(asset, role));
    const thumbnailUrl = asset.thumbnailUrl || picture.preview_url;
    // An entry of the library has no picked file to sign, so its id serves as the signature.
    return { id, token: '', label: '', role, fileName, signature: id, ...picture, thumbnailUrl };
  }

  async function uploadAsset(asset: LibraryAsset, role: string): Promise<Picture> {
    const file = await readAssetAsFile(asset).catch((cause) => {
      // With a path on disk the seller is told to upload the file again; otherwise the cause
      // itself is put into words.
      const reason = asset.filePath ? '无法读取本地素材，请重新本地上传' : messageForSeller(cause);
      throw new Refusal(`「${asset.name}」${reason}`, { cause });
    });
    const [accepted] = acceptedImageFiles([file]);
    if (!accepted) throw new Refusal(`「${asset.name}」不是支持的图片格式`);
    const picture = await uploadSetMaterial(accepted, role);
    // Stricter than `uploadedMaterialRef`, which is content with an image id: an entry of the
    // library needs an asset id and a web address.
    if (!picture.asset_id || !isHttpUrl(picture.url)) throw new Refusal(`「${asset.name}」上传未完成，请重试`);
    return picture;
  }

  return {
    uploadMaterials,
    replaceMaterial,
    addLibraryMaterials,
    removeMaterial: (id: string) => updateMaterials((list) => list.filter((material) => material.id !== id)),
    changeMaterialRole: (id: string, role: string) =>
      updateMaterials((list) => list.map((material) => (material.id === id ? { ...material, role } : material))),
  };
}

/**
 * The default covers an upload that gave back an empty list; it then ends in the refusal below and
 * not in a type error.
 */
function uploadedMaterialRef({ url, assetId, imageId }: Partial<UploadedFile> = {}): Picture {
  if (!(assetId || imageId) || !url) throw new Refusal('上传完成但服务端未返回可用素材 ID，请联系管理员检查上传接口');
  return { ...(assetId && { asset_id: assetId }), ...(imageId && { image_id: imageId }), url, preview_url: url };
}

/** An entry that the service has already needs no upload. */
function knownPicture({ metadata, url, previewUrl }: LibraryAsset): Picture | undefined {
  const assetId = readFirstText(metadata, ['asset_id', 'assetId']);
  const imageId = readFirstText(metadata, ['image_id', 'imageId']);
  const address = url || previewUrl;
  // Without an asset id or a web address the entry counts as unknown, and `materialOfAsset`
  // uploads it.
  if (!assetId || !isHttpUrl(address)) return undefined;
  // A preview that is only a local address gives way to the address of the picture itself.
  const preview = isHttpUrl(previewUrl) ? previewUrl : address;
  return { asset_id: assetId, ...(imageId && { image_id: imageId }), url: address, preview_url: preview };
}
