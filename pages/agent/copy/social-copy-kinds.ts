/**
 * Holds everything that differs between the two kinds of social copy: the choices of type and
 * tone, the captions of the form and the headings of the results. The page and its result panel
 * look up their entry by kind and share all other code. The keys of the choices are the values
 * sent with an order, while the labels are only for the seller.
 */
export type SocialCopyKind = 'xiaohongshu' | 'douyin';

interface SocialCopyTexts {
  /**
   * The page spreads this object into a Select, so its field names have to match that component's
   * props.
   */
  types: { label: string; options: readonly { value: string; label: string }[] };
  tones: { label: string; options: readonly { value: string; label: string }[] };
  generate: string;
  offer: string;
  reviewNotice: string;
  titles: string;
  topics: string;
  pageTexts: string;
  risks: string;
}

/**
 * Keeps the order in which the keys are written, which also decides the first choice of a new
 * page. That holds for names like these; keys that look like whole numbers would be moved to the
 * front.
 */
const choices = (labels: Record<string, string>) => Object.entries(labels).map(([value, label]) => ({ value, label }));

/** The first type and tone of each are those of a new page. */
export const socialCopyKinds: Record<SocialCopyKind, SocialCopyTexts> = {
  douyin: {
    types: {
      label: '图文类型',
      options: choices({
        cover_hook: '爆款首图',
        product_seed: '产品种草',
        scene_change: '使用前后/场景变化',
        selling_point: '卖点拆解',
        list: '好物清单',
        outfit: '服装穿搭',
        buyer_show: '买家秀图集',
      }),
    },
    tones: {
      label: '节奏',
      options: choices({
        strong_hook: '强冲击',
        real_experience: '真实体验',
        tutorial: '干货解释',
        lifestyle: '生活场景',
        soft_promo: '轻促销',
      }),
    },
    generate: '生成抖音文案',
    offer: '活动信息',
    reviewNotice:
      '发布前请人工审核虚假承诺、极限词、销量对比和平台违规词。功效类、食品、母婴、美妆、保健品内容需重点审核。',
    titles: '爆款标题建议',
    topics: '话题标签',
    pageTexts: '每页图文建议',
    risks: '发布前风险检查',
  },
  xiaohongshu: {
    types: {
      label: '笔记类型',
      options: choices({
        recommendation: '种草推荐',
        experience: '使用体验',
        review: '测评对比',
        avoid_pitfall: '避坑指南',
        tutorial: '搭配教程',
        list: '清单合集',
      }),
    },
    tones: {
      label: '语气',
      options: choices({
        real_share: '真实分享',
        professional_review: '专业测评',
        casual: '轻松口语',
        lifestyle: '精致生活',
        tutorial: '干货教程',
      }),
    },
    generate: '生成小红书文案',
    offer: '价格 / 活动信息',
    reviewNotice:
      '发布前请人工审核体验描述、销量、排名、功效、认证和用户评价。医疗、美妆、食品、母婴、保健类内容需重点审核。',
    titles: '标题建议',
    topics: '话题',
    pageTexts: '图片页文字建议',
    risks: '风险提示',
  },
};
