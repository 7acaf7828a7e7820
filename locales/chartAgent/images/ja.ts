/**
 * Japanese image texts; {index} follows the noun directly, without a space.
 */
export default {
  aria: '画像',
  view: '画像{index}を開く',
  alt: '画像{index}',
  remove: '画像{index}を外す',
  loading: '画像を読み込み中…',
  uploading: 'アップロード中…',
  failed: '未アップロード',
  unavailable: '画像を表示できません',
}
