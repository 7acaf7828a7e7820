/**
 * Replacement Simplified Chinese learning centre texts, keyed by flat dotted paths, not nested
 * objects.
 */
export const GLOBAL_ZH_CN_LEARNING_CENTER_OVERRIDES = {
  'lessons.start-1.title': '第一次打开 Kestrune',
  'ui.firstVisit': '第一次使用 Kestrune？',
  'ui.subtitle': 'Kestrune · 工作台使用指南',
}
