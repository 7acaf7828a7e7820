/**
 * Simplified Chinese texts for the profile text; `count` shows length against limit.
 */
export default {
  label: '个人简介',
  count: '{n}/{max} 字',
  errLength: '最多 {max} 个字。',
  errContact: '不能包含联系方式或链接。',
  unsaved: '尚未保存的个人简介',
}
