import type { BusinessMode } from '../../core/base/business-mode.ts';
import { isPageId, type PageId } from '../../core/base/page-id.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { crossNavPages, defaultPageForMode, domesticNavPages, knownPages } from './navigation-tables.ts';

/** A page that was opened once. It stays mounted behind the visible one until the sign-in ends. */
export interface RouteTab {
  key: string;
  businessMode: BusinessMode;
  page: PageId;
}

type Place = Pick<RouteTab, 'businessMode' | 'page'>;

interface Navigation extends Place {
  tabs: readonly RouteTab[];
  /** Where the guide was opened from. */
  guideReturn: Place | null;
}

/** Subtitle erasing is one of the video tools and shares their tab. */
export function routeTabKey(businessMode: BusinessMode, page: PageId): string {
  return `${businessMode}:${page === 'video_subtitle_erase' ? 'video_tools' : page}`;
}

function show(navigation: Navigation, { businessMode, page }: Place): Navigation {
  const key = routeTabKey(businessMode, page);
  const isOpen = navigation.tabs.some((tab) => tab.key === key);
  const tabs = isOpen ? navigation.tabs : [...navigation.tabs, { key, businessMode, page }];
  return { ...navigation, businessMode, page, tabs };
}

const dashboard: Place = { businessMode: 'domestic', page: 'dashboard' };

export const firstPage: Navigation = show({ ...dashboard, tabs: [], guideReturn: null }, dashboard);

/** Opens a page, in the present mode unless another is named or the page exists only on the domestic side. */
export function openPage(navigation: Navigation, page: PageId, businessMode?: BusinessMode): Navigation {
  if (!knownPages.has(page)) return navigation;
  const isDomesticOnly = domesticNavPages.has(page) && !crossNavPages.has(page);
  const opened = show(navigation, {
    businessMode: businessMode ?? (isDomesticOnly ? 'domestic' : navigation.businessMode),
    page,
  });
  const isLeftForGuide = page === 'guide' && navigation.page !== 'guide';
  if (!isLeftForGuide) return opened;
  return { ...opened, guideReturn: { businessMode: navigation.businessMode, page: navigation.page } };
}

type TaskPlace = Pick<StoredGenerationTask, 'page' | 'businessMode'>;

/** The pages of these tasks open behind the visible one. */
export function openBehind(navigation: Navigation, tasks: readonly TaskPlace[]): Navigation {
  const open = (state: Navigation, { page = '', businessMode }: TaskPlace) =>
    isPageId(page) ? openPage(state, page, businessMode) : state;
  return { ...navigation, tabs: tasks.reduce(open, navigation).tabs };
}

export function changeBusinessMode(navigation: Navigation, businessMode: BusinessMode): Navigation {
  return show(navigation, { businessMode, page: defaultPageForMode(businessMode) });
}

export function leaveGuide(navigation: Navigation): Navigation {
  const { guideReturn } = navigation;
  return guideReturn ? show({ ...navigation, guideReturn: null }, guideReturn) : openPage(navigation, 'dashboard');
}
