/**
 * Japanese texts for the profile text, its length limit and its refusals.
 */
export default {
  label: '自己紹介',
  count: '{n}/{max}文字',
  errLength: '{max}文字以内にしてください。',
  errContact: '連絡先やリンクは書けません。',
  unsaved: 'まだ保存していない自己紹介',
}
