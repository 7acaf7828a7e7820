/**
 * Replacement Traditional Chinese learning centre texts, under the same dotted keys as Simplified.
 */
export const GLOBAL_ZH_TW_LEARNING_CENTER_OVERRIDES = {
  'lessons.start-1.title': '第一次開啟 Kestrune',
  'ui.firstVisit': '第一次使用 Kestrune？',
  'ui.subtitle': 'Kestrune · 工作台使用指南',
}
