/**
 * Holds the text of the guide as plain data, which the guide page turns into panels in the order
 * given here. A title serves as the panel's heading, its key and the picture's alternative text.
 */
interface ManualSection {
  title: string;
  /**
   * The tuple makes the compiler refuse a section with more or fewer than three lines.
   */
  lines: readonly [string, string, string];
  /** Beside the page's own files. `npm run manual` takes the pictures. */
  image: string;
}

/**
 * The number is part of the title and isn't derived from the place, so whoever moves a section has
 * to renumber by hand. The texts state rules of the program, such as 4 pictures for 四图 and 9 for
 * 详情页, and have to be changed along with them.
 */
export const manualSections: readonly ManualSection[] = [
  {
    title: '1. 登录、注册与找回密码',
    lines: [
      '输入手机号或用户名和密码即可登录。注册账号和找回密码在浏览器中完成，完成后会回到登录页。',
      '登录后，Pelorin 顶栏右侧会显示当前账号名称，旁边是图片点数和视频点数。',
      '一个账号同时只能在一台设备上使用：在新设备登录后，原来的设备会自动下线。',
    ],
    image: 'manual/samples/main_result_1.png',
  },
  {
    title: '2. 四图生成',
    lines: [
      '上传商品图，为每个方案各写一条提示词，一次得到四个主图方案。',
      '结果先在本地查看和调整，确认后再保存，不满意的方案不会混进商品文件夹。',
      '提交前显示的是预计点数，最终扣点以服务端结算为准。',
    ],
    image: 'manual/screenshots/03_product_main.png',
  },
  {
    title: '3. 白底图与图片生成',
    lines: [
      '白底图只需要商品图：保留商品外形、材质和颜色，把背景换成纯白。',
      '图片生成用一段描述出图，也可以加入参考图，并在描述里用 @ 指定某一张。',
      '每个工作区只显示自己的素材和模板，互不干扰。',
    ],
    image: 'manual/screenshots/05_white_factory.png',
  },
  {
    title: '4. 视频生成',
    lines: [
      '上传参考图，再写清主题、动作和镜头，描述越具体，画面越稳定。',
      '按用途选择模型、画面比例和时长，不同模型可选的范围不同。',
      '生成完成后先在本地预览，再决定是否使用。',
    ],
    image: 'manual/samples/poster_result.png',
  },
  {
    title: '6. 批量任务',
    lines: [
      '把多组素材和模板组合起来，一次提交整批任务。',
      '任务列表逐行显示素材、模板、张数、状态和结果：四图默认输出 4 张，详情页默认输出 9 张。',
      '批量任务运行时请保持软件打开，结果会陆续保存到本地。',
    ],
    image: 'manual/screenshots/06_batch_task.png',
  },
  {
    title: '7. 模板库',
    lines: [
      '模板保存提示词和参数，下次做同类商品时直接套用。',
      '模板不保存图片、账号密码和保存目录，套用后请重新选择素材。',
      '国内电商和跨境电商的模板分开管理。',
    ],
    image: 'manual/screenshots/07_template_library.png',
  },
  {
    title: '8. 历史结果与消耗日志',
    lines: [
      '历史结果列出做过的任务，可以再次查看和保存，不会重新扣点。',
      '消耗日志记录每次任务用了多少点，方便核对。',
      '内部参数不会显示；需要客服协助时，提供任务尾号即可。',
    ],
    image: 'manual/screenshots/08_history_results.png',
  },
];
