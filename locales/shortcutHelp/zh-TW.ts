/**
 * Traditional Chinese texts for the shortcut list; the or text is a separate joining word.
 */
export default {
  title: '快速鍵',
  description: '所有快速鍵及其目前按鍵。',
  all: '全部',
  or: '或',
  webConflict: '瀏覽器已將此按鍵用於{note}',
}
