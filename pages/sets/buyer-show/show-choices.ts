/** In the order of every list of styles. */
export const buyerShowStyleLabels = {
  real_user_photo: '真实用户照片',
  home_natural: '居家自然',
  street_natural: '街拍自然',
  handheld: '手持展示',
  outfit: '穿搭上身',
  daily_use: '日常使用',
};

/** How closely the photos follow the buyer's photo. */
export const buyerShowStrengthLabels = { low: '低', medium: '中', high: '高' };

type Style = keyof typeof buyerShowStyleLabels;
type Strength = keyof typeof buyerShowStrengthLabels;

const optionsOf = <Value extends string>(labels: Record<Value, string>) =>
  (Object.keys(labels) as Value[]).map((value) => ({ value, label: labels[value] }));

export const buyerShowStrengthOptions = optionsOf(buyerShowStrengthLabels);

/** How the photos are to look, on both pages. */
export interface ShowChoices {
  /** Of one photo. */
  ratio: string;
  /** Of the one picture that holds all four. */
  resolution: string;
  style: Style;
  strength: Strength;
  requirePerson: boolean;
  /** Another person than the one on the buyer's photo. */
  regenerateModel: boolean;
}

type StyleChoice = Pick<ShowChoices, 'style' | 'requirePerson'>;

/** Some styles can't do without a person. */
export const isStyleOpen = ({ style, requirePerson }: StyleChoice): boolean =>
  requirePerson || (style !== 'outfit' && style !== 'handheld');

/** What the photos show where the chosen style isn't open. */
const productAlone = '自然商品展示';

export const shownStyle = (choice: StyleChoice): string =>
  isStyleOpen(choice) ? buyerShowStyleLabels[choice.style] : productAlone;

/** The list of styles. A choice that isn't open comes back with the person. */
export const styleList = ({ style, requirePerson }: StyleChoice) => ({
  value: isStyleOpen({ style, requirePerson }) ? style : undefined,
  placeholder: productAlone,
  options: optionsOf(buyerShowStyleLabels).map(({ value, label }) =>
    isStyleOpen({ style: value, requirePerson })
      ? { value, label }
      : { value, label: `${label}（需真人出镜）`, disabled: true },
  ),
});

export const firstChoices: ShowChoices = {
  ratio: '3:4',
  resolution: '4K',
  style: 'real_user_photo',
  strength: 'medium',
  requirePerson: true,
  regenerateModel: false,
};

/** What a seller says of the product. */
export interface ShowTexts {
  productName: string;
  category: string;
  scene: string;
}

export function trimmedTexts({ productName, category, scene }: ShowTexts): ShowTexts {
  return { productName: productName.trim(), category: category.trim(), scene: scene.trim() };
}

/** Why photos of the product can't be ordered yet; '' when they can. */
export function nameFault({ productName, category }: ShowTexts): string {
  return `${productName}${category}`.trim() ? '' : '商品名称或商品类目至少填写一个';
}
