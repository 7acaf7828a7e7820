/**
 * Traditional Chinese texts for the profile text; `count` shows length against limit.
 */
export default {
  label: '個人簡介',
  count: '{n}/{max} 字',
  errLength: '最多 {max} 個字。',
  errContact: '不能包含聯絡方式或連結。',
  unsaved: '尚未儲存的個人簡介',
}
