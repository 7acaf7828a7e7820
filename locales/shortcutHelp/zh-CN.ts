/**
 * Simplified Chinese texts for the shortcut list; {note} directly follows 用于 and ends the
 * sentence.
 */
export default {
  title: '快捷键',
  description: '所有快捷键及其当前按键。',
  all: '全部',
  or: '或',
  webConflict: '浏览器已将此按键用于{note}',
}
