/*
 * Runs buildGenerationV2Body on payloads as a page might put them together, and holds the results
 * to exact JSON texts and exact refusals. Good payloads are spread from a few small bases, and the
 * tables change a field or two of them per row. The first group covers bodies built for a quote,
 * the single test after it the step from quote to submission, and the last group the refusals.
 * Rows share these payload objects, so the builder must leave its input untouched, which the first
 * group checks as well.
 */
import { describe, expect, test } from 'vitest';
import { buildGenerationV2Body } from './canonical-body.ts';

/**
 * It holds no comma, so it can stand in a text of addresses that is split at commas.
 */
const url = 'https://cdn.example.com/a.png';
/**
 * Sixteen lowercase hex digits four times over make the 64 that isQuoteFingerprint asks for.
 */
const fingerprint = '0123456789abcdef'.repeat(4);

/**
 * No count, ratio or resolution is given here, so the bodies built from it also show the defaults.
 */
const image = { model: 'image_gpt_2_5', business_mode: 'domestic' };
/**
 * The blanks around the prompt must be gone from the expected texts.
 */
const poster = { ...image, workspace: 'poster', prompt: ' 一双鞋 ' };
/**
 * This workspace takes several pictures in one request: the tables let 10 pass and refuse 11,
 * while a poster is already refused at 2.
 */
const multi = { ...poster, workspace: 'multi_image' };
/**
 * The blanks in ' 3:4 ' survive into the expected texts. imageMetadata copies values as received,
 * and for a buyer show checkTileRatios merely makes sure that something is left after trimming.
 */
const squareTiles = {
  tile_ratio: ' 3:4 ',
  slice_rows: 2,
  slice_cols: 2,
  display_output_count: 4,
  client_result_flow: 'collage_then_client_slice',
};
/**
 * There is no client_result_flow here, and the expected body gains one. A value that is given but
 * empty is refused for a main picture below.
 */
const detail = {
  ...poster,
  workspace: 'detail',
  task_type: 'detail_collage',
  params: { slice_rows: 3, slice_cols: 3, display_output_count: 9 },
};
/**
 * The roles stand in the reverse of the order in which they are sent, and ' a1 ' must go out as
 * 'a1'.
 */
const buyerShow = {
  ...poster,
  workspace: 'buyer_show',
  task_type: 'buyer_show',
  reference_roles: { buyer_reference: [{ url }], product: [{ asset_id: ' a1 ' }] },
  params: squareTiles,
};
/**
 * hot_reference comes first here but second in the body, because hotClone writes the two keys
 * itself.
 */
const clone = {
  ...poster,
  task_type: 'hot_clone_image',
  reference_roles: { hot_reference: [{ url }], own_product: [{ asset_id: 'a1' }] },
};
/**
 * There is no prompt, since this task takes none: an empty one is dropped from the body and one
 * with words is refused.
 */
const sku = {
  ...image,
  workspace: 'image',
  task_type: 'sku_image',
  sku_quantity: 3,
  product_image_ref: { asset_id: 'a1' },
};
/**
 * The count follows the items, because ecommerceSet refuses a set in which the two differ.
 */
const setOf = (...items: object[]) => ({
  ...image,
  workspace: 'multi_image',
  task_type: 'ecommerce_set',
  output_count: items.length,
  mode: 'main_image_set',
  items,
});
/**
 * Without a list, references is undefined and the body gets an empty list; the absent
 * negative_prompt likewise becomes an empty text.
 */
const item = (index: number, references?: string[]) => ({
  prompt: ' 正面 ',
  index,
  image_type: '主图',
  ratio: '4:5',
  references,
});
/**
 * Index 2 before index 1 is valid, as the indexes need only be distinct and within 1 to 2. The
 * body keeps the order of the list and does not sort it.
 */
const analysedSet = { ...setOf(item(2), item(1, ['@图片1'])), analysis_id: ' an1 ' };
const manualSet = {
  ...setOf(item(1, ['@图片2', '@图片1'])),
  input_mode: 'manual',
  assets: [
    { token: '@图片1', role: 'model', url },
    { token: '@图片2', role: 'product', asset_id: 'a1' },
  ],
};
/**
 * This takes the other accepted business mode, so that both occur among the expected bodies.
 */
const video = { model: 'video_minimax_h3', business_mode: 'cross', workspace: 'video', prompt: ' 转一圈 ' };
const frame = (role: string) => ({ role, asset_id: 'a1' });

/**
 * The object is left open on purpose of reuse: the expected texts append their own fields and the
 * closing brace.
 */
const imageHead = '{"model":"image_gpt_2_5","business_mode":"domestic"';
/**
 * These are the size fields of a body whose payload named no ratio, pixel size or tier. The ratio
 * and the pixel size are both sent and have to agree.
 */
const square1K = '"aspect_ratio":"1:1","aspectRatio":"1024x1024","resolution":"1K"';
/**
 * A buyer show gets this tier although its payload does not ask for one.
 */
const square4K = '"aspect_ratio":"1:1","aspectRatio":"2880x2880","resolution":"4K"';
/**
 * The keys keep the order of the payload, with tile_ratio written ahead of them where there is
 * one.
 */
const tiles = '"slice_rows":2,"slice_cols":2,"display_output_count":4,"client_result_flow":"collage_then_client_slice"';

describe('a quote is asked for', () => {
  // A row is a name, a payload and the text expected. In the poster row an empty task_type and
  // empty params are accepted and left out, and 'unread' passes because the fingerprint of an
  // image request is not looked at. In the video row digits given as text become numbers, so '10'
  // is sent as 10, and the valid fingerprint is dropped because this is a quote.
  test.each([
    [
      'a poster',
      { ...poster, task_type: '', params: {}, quote_fingerprint: 'unread' },
      `${imageHead},"workspace":"poster","prompt":"一双鞋","output_count":1,${square1K},"image_refs":[]}`,
    ],
    [
      'several pictures with one text of addresses',
      { ...multi, urls: `${url},http://b.example/b`, output_count: 10, client_request_id: ' r1 ' },
      `${imageHead},"workspace":"multi_image","client_request_id":" r1 ","prompt":"一双鞋","output_count":10,${square1K},` +
        `"image_refs":[{"role":"reference_image","url":"${url}"},{"role":"reference_image","url":"http://b.example/b"}]}`,
    ],
    [
      'a pixel size in place of a ratio',
      { ...poster, resolution: '2K', aspectRatio: '1728x2304', image_refs: [frame('reference_image')] },
      `${imageHead},"workspace":"poster","prompt":"一双鞋","output_count":1,"aspect_ratio":"3:4",` +
        '"aspectRatio":"1728x2304","resolution":"2K","image_refs":[{"role":"reference_image","asset_id":"a1"}]}',
    ],
    [
      'a product main picture of four',
      { ...poster, workspace: 'product_main', params: squareTiles },
      `${imageHead},"workspace":"product_main","prompt":"一双鞋","output_count":1,${square1K},"image_refs":[],` +
        `"params":{"tile_ratio":" 3:4 ",${tiles}}}`,
    ],
    [
      'a detail page of nine',
      { ...detail, params: { ...detail.params, tile_ratio: undefined } },
      `${imageHead},"workspace":"detail","prompt":"一双鞋","output_count":1,${square1K},"image_refs":[],` +
        '"task_type":"detail_collage","params":{"slice_rows":3,"slice_cols":3,"display_output_count":9,' +
        '"client_result_flow":"collage_then_client_slice"}}',
    ],
    [
      'a buyer show',
      buyerShow,
      `${imageHead},"workspace":"buyer_show","prompt":"一双鞋","output_count":1,${square4K},"task_type":"buyer_show",` +
        `"reference_roles":{"product":[{"asset_id":"a1"}],"buyer_reference":[{"url":"${url}"}]},` +
        `"params":{"tile_ratio":" 3:4 ",${tiles}}}`,
    ],
    [
      'a hot clone without words',
      { ...clone, prompt: '', user_requirements: ' 更亮 ' },
      `${imageHead},"workspace":"poster","prompt":"","output_count":1,${square1K},"task_type":"hot_clone_image",` +
        `"reference_roles":{"own_product":[{"asset_id":"a1"}],"hot_reference":[{"url":"${url}"}]},` +
        '"user_requirements":"更亮"}',
    ],
    [
      'SKU pictures',
      { ...sku, prompt: '', template_id: null, selling_points: '轻,软' },
      `${imageHead},"workspace":"image","output_count":1,${square1K},"task_type":"sku_image","sku_quantity":3,` +
        '"template_id":"minimal_premium","reference_mode":"auto","product_image_ref":{"asset_id":"a1"},' +
        '"reference_image_refs":[],"selling_points":"轻,软"}',
    ],
    [
      'a set that follows an analysis',
      analysedSet,
      `${imageHead},"workspace":"multi_image","output_count":2,${square1K},"task_type":"ecommerce_set",` +
        '"analysis_id":"an1","mode":"main_image_set","format":"jpeg","items":[' +
        '{"index":2,"image_type":"主图","ratio":"4:5","references":[],"prompt":"正面","negative_prompt":""},' +
        '{"index":1,"image_type":"主图","ratio":"4:5","references":["@图片1"],"prompt":"正面","negative_prompt":""}]}',
    ],
    [
      'a set with prompts of its own',
      manualSet,
      `${imageHead},"workspace":"multi_image","output_count":1,${square1K},"task_type":"ecommerce_set",` +
        `"input_mode":"manual","assets":[{"url":"${url}","role":"model","token":"@图片1"},` +
        '{"asset_id":"a1","role":"product","token":"@图片2"}],"mode":"main_image_set","format":"jpeg","items":[' +
        '{"index":1,"image_type":"主图","ratio":"4:5","references":["@图片2","@图片1"],"prompt":"正面","negative_prompt":""}]}',
    ],
    [
      'a video',
      {
        ...video,
        output_count: '1',
        duration: '10',
        quote_fingerprint: fingerprint,
        image_refs: [frame('last_frame')],
      },
      '{"model":"video_minimax_h3","business_mode":"cross","workspace":"video","prompt":"转一圈","output_count":1,' +
        '"duration":10,"resolution":"2K","ratio":"adaptive","image_refs":[{"role":"last_frame","asset_id":"a1"}],' +
        '"video_refs":[],"audio_refs":[]}',
    ],
  ])('%s', (_, payload, text) => {
    // A deep copy, so that a change inside a nested list or role would show too.
    const before = structuredClone(payload);
    const body = buildGenerationV2Body(payload, 'quote');
    // Texts are compared because the order of keys counts: requests are matched by their JSON, and
    // toEqual would let two swapped keys pass.
    expect(JSON.stringify(body)).toBe(text);
    expect(payload).toEqual(before);
    // The finished body goes in as a new payload and must come out unchanged. Defaults filled in
    // the first time therefore have to be accepted as given values the second time, such as '1:1'
    // together with '1024x1024' and '1K'.
    expect(JSON.stringify(buildGenerationV2Body(JSON.parse(text), 'quote'))).toBe(text);
  });
});

test('a submitted video carries its quote, and both bodies stay comparable', () => {
  // The fingerprint and the id stand ahead of the model here, so the key list below shows the
  // builder's own order and not that of the payload.
  const payload = { quote_fingerprint: fingerprint, client_request_id: 'r1', ...video };
  const submitted = buildGenerationV2Body(payload);
  expect(Object.keys(submitted).join()).toBe(
    'model,business_mode,workspace,client_request_id,prompt,output_count,quote_fingerprint,' +
      'duration,resolution,ratio,image_refs,video_refs,audio_refs',
  );
  // Submitting a built body again changes nothing, so a stored one can be compared with one built
  // anew.
  expect(JSON.stringify(buildGenerationV2Body(submitted))).toBe(JSON.stringify(submitted));
  const quoted = buildGenerationV2Body(payload, 'quote');
  // In quote mode the submitted body loses its fingerprint and gives the very text that was
  // quoted. Without this a paid request could not be matched with the request its price was for.
  expect(JSON.stringify(buildGenerationV2Body(submitted, 'quote'))).toBe(JSON.stringify(quoted));
  expect(quoted).not.toHaveProperty('quote_fingerprint');
});

const unregistered = '图片/视频请求含未登记或服务端保留字段，请重新获取生成参数';
/**
 * Blank, overlong and, on submission, missing ids share this text.
 */
const badId = 'client_request_id 请求标识必须为 1–120 字符';
/**
 * Two faults end here: a grid of 2 by 3 with nine tiles shown, and a 2 by 2 picture whose
 * client_result_flow is empty.
 */
const badCollage = '母图需要登记的网格与客户端切片流程';
const badBuyerShow = '买家秀母图必须使用 2×2 四切';
/**
 * Listing the same material twice repeats its token, which setAsset has already put in usedTokens.
 */
const badToken = '手动套图素材角色或引用标签无效';
/**
 * It answers both an item that leaves out the product and one that names a token no material
 * carries.
 */
const withoutProduct = '手动套图每张都需要引用已上传的商品图，且其它引用必须属于本次素材';

describe('a wrong request never leaves', () => {
  // Some rows break two rules to fix the order of the checks. The foreign key comes with a wrong
  // business mode, the wrong mode with an unknown workspace, the foreign workspace with an empty
  // prompt, and the blank prompt with an empty id; the text expected is that of the earlier check.
  // Moving a check in the builder changes what the customer reads and fails here.
  test.each([
    ['another model', { ...poster, model: 'image_gpt' }, '请选择支持专用接口的图片或视频模型'],
    ['a foreign key, even null', { ...poster, business_mode: 'x', size: null }, unregistered],
    ['a page mode', { ...poster, business_mode: 'crossBorder', workspace: 'x' }, '业务模式必须为 domestic 或 cross'],
    ['a foreign workspace', { ...poster, workspace: 'video', prompt: '' }, '当前模型不支持此工作区'],
    ['no words', { ...poster, prompt: ' ', client_request_id: '' }, '请填写有效生成提示词'],
    ['no words for a clone but null', { ...clone, prompt: null }, '请填写有效生成提示词'],
    ['a blank id', { ...poster, client_request_id: ' ' }, badId],
    ['a long id', { ...poster, client_request_id: 'r'.repeat(121) }, badId],
    [
      'a quote in capitals',
      { ...video, quote_fingerprint: 'A'.repeat(64) },
      '服务器报价校验尚未完成，请重新点击生成或继续原请求',
    ],
    ['a count as text', { ...multi, output_count: '3' }, '图片输出张数必须为整数'],
    ['a null count', { ...multi, output_count: null }, '图片输出张数必须为整数'],
    ['thirteen pictures', { ...multi, output_count: 13 }, '输出张数必须为 1–12 的整数'],
    ['eleven pictures', { ...multi, output_count: 11 }, '普通多图每个请求最多十张图片'],
    ['two posters', { ...poster, output_count: 2 }, '此图片工作流每个请求只能生成一张图片'],
    ['another tier', { ...poster, resolution: '8K' }, 'Ombrix3.5 仅支持登记的 1K、2K、4K 档位'],
    ['a size of another tier', { ...poster, aspectRatio: '2048x2048' }, 'Ombrix3.5 仅支持所选档位登记的像素尺寸'],
    [
      'a size of another ratio',
      { ...poster, aspect_ratio: '3:4', aspectRatio: '1024x1024' },
      '图片逻辑比例与登记像素尺寸不一致',
    ],
    [
      'a ratio of another tier',
      { ...poster, aspect_ratio: '1:3', resolution: '2K' },
      '图片逻辑比例与登记像素尺寸不一致',
    ],
    ['a tall white background', { ...poster, workspace: 'white_bg', aspect_ratio: '3:4' }, '白底工作流仅支持 1:1 画布'],
    ['SKU pictures without a task', { ...poster, workspace: 'image' }, '图片工作区与任务类型不一致'],
    ['a detail page without a task', { ...detail, task_type: null }, '图片工作区与任务类型不一致'],
    ['a tiled poster', { ...poster, params: squareTiles }, '当前工作流不接受母图或高速参数'],
    ['a grid as text', { ...detail, params: { ...detail.params, slice_rows: '3' } }, '母图网格和显示张数必须为整数'],
    ['a foreign grid', { ...detail, params: { ...detail.params, slice_rows: 2 } }, badCollage],
    [
      'an uncut main picture',
      { ...poster, workspace: 'product_main', params: { ...squareTiles, client_result_flow: '' } },
      badCollage,
    ],
    [
      'a blank tile ratio',
      { ...detail, params: { ...detail.params, tile_ratio: ' ' } },
      '母图切片比例必须为非空字符串',
    ],
    ['two kinds of references', { ...poster, image_refs: [], urls: [] }, 'image_refs 与 urls 不能混用'],
    ['a blank after the comma', { ...poster, urls: `${url}, ${url}` }, '素材必须为已上传的有效 HTTP/HTTPS 地址'],
    ['null as addresses', { ...poster, urls: null }, '图片 urls 必须为地址数组或英文逗号字符串'],
    ['a frame for a picture', { ...poster, image_refs: [frame('first_frame')] }, '素材角色不受支持'],
    [
      'a material named twice',
      { ...poster, image_refs: [{ ...frame('reference_image'), url: null }] },
      '每个素材必须且只能提供一个 asset_id 或 url',
    ],
    ['a local file', { ...sku, product_image_ref: { asset_id: ' D:\\a.png' } }, '素材 ID 无效，请重新上传'],
    [
      'an address as an id',
      { ...sku, product_image_ref: { asset_id: 'HTTPS://a.example' } },
      '素材 ID 无效，请重新上传',
    ],
    ['a buyer show elsewhere', { ...buyerShow, workspace: 'poster' }, '买家秀必须使用独立工作流并生成一张母图'],
    ['a buyer show with plain pictures', { ...buyerShow, urls: null }, '买家秀只接受商品图和买家参考图角色'],
    ['a buyer show without a product', { ...buyerShow, reference_roles: null }, '请上传买家秀商品图'],
    [
      'a buyer show of two products',
      { ...buyerShow, reference_roles: { product: [{}, {}] } },
      '买家秀需要一张商品图及最多一张买家参考图',
    ],
    [
      'a buyer show that is not cut',
      { ...buyerShow, params: { ...squareTiles, client_result_flow: '' } },
      badBuyerShow,
    ],
    ['fields of another workflow', { ...poster, sku_quantity: null }, '专用工作流字段不能用于其他图片业务'],
    ['a clone with plain pictures', { ...clone, image_refs: [] }, '专用工作流不能混用普通素材或内部参数'],
    [
      'SKU pictures with words',
      { ...sku, prompt: '鞋' },
      '该工作流提示词由服务端模板或套图items提供，不允许顶层prompt',
    ],
    ['two clones', { ...clone, output_count: 2 }, '专用图片工作流每个请求只能生成一张图片'],
    [
      'a clone of three',
      { ...clone, reference_roles: { ...clone.reference_roles, other: [] } },
      '复刻需要自有商品和爆款参考两个角色',
    ],
    [
      'a clone of two products',
      { ...clone, reference_roles: { own_product: [{}, {}], hot_reference: [{}] } },
      '每个复刻角色恰好需要一张素材',
    ],
    ['pieces as text', { ...sku, sku_quantity: '3' }, 'sku_quantity必须为1–12整数'],
    ['SKU pictures without a product', { ...sku, product_image_ref: undefined }, '专用素材引用格式不正确'],
    ['a set in a named analysis mode', { ...analysedSet, input_mode: 'analysis' }, '套图输入模式不受支持'],
    ['a manual set with an analysis', { ...manualSet, analysis_id: 'an1' }, '手动套图不能混用分析标识'],
    ['an analysed set with materials', { ...analysedSet, assets: [] }, '分析套图不能混用手动素材'],
    ['a set of another count', { ...analysedSet, output_count: 3 }, '套图items与输出数必须一致，仅支持1–12张'],
    ['a set with a place taken twice', { ...analysedSet, items: [item(1), item(1)] }, '套图index必须为范围内唯一整数'],
    [
      'a token named twice',
      { ...analysedSet, items: [item(1, ['@图片1', '@图片1']), item(2)] },
      '套图引用必须为不重复的@图片1至@图片9标签',
    ],
    ['a token for two materials', { ...manualSet, assets: [manualSet.assets[0], manualSet.assets[0]] }, badToken],
    ['a picture without the product', { ...manualSet, items: [item(1, ['@图片1'])] }, withoutProduct],
    ['a picture of a missing material', { ...manualSet, items: [item(1, ['@图片2', '@图片3'])] }, withoutProduct],
    ['two videos', { ...video, output_count: 2 }, '输出张数必须为 1–1 的整数'],
    ['a long video', { ...video, duration: 16 }, '视频时长必须为 4–15 的整数'],
    [
      'two last frames',
      { ...video, image_refs: [frame('last_frame'), frame('last_frame')] },
      'H3 素材数量超过当前支持范围',
    ],
    [
      'a frame and a sound',
      { ...video, image_refs: [frame('first_frame')], audio_refs: [frame('reference_audio')] },
      '首尾帧不能与参考图片、视频或音频混用',
    ],
  ])('%s', (_, payload, refusal) => {
    // An Error object makes the whole message count, where a string would match a part of it.
    // Quote mode lets the id and the fingerprint be absent, so their refusals do not hide the one
    // under test.
    expect(() => buildGenerationV2Body(payload, 'quote')).toThrow(new Error(refusal));
  });

  test('what may be missing in a quote must be there when it is paid', () => {
    // With no mode given the builder submits, and then an id is required.
    expect(() => buildGenerationV2Body(poster)).toThrow(badId);
    // The id is there, so the check gets as far as the missing fingerprint; the text is only the
    // start of the message.
    expect(() => buildGenerationV2Body({ ...video, client_request_id: 'r1' })).toThrow('服务器报价校验尚未完成');
    // Exactly 120 characters still pass, and a picture is submitted without a fingerprint.
    expect(buildGenerationV2Body({ ...poster, client_request_id: 'r'.repeat(120) }).client_request_id).toHaveLength(
      120,
    );
  });
});
