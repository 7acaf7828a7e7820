/**
 * Japanese labels for adding a script and for taking it away.
 */
export default {
  enableScript: 'スクリプトを追加',
  disableScript: 'スクリプトを削除',
}
