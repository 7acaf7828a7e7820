/**
 * Japanese sync states; failure means done on this device but not synced.
 */
export default {
  syncing: '結果を同期しています',
  failed: 'この端末では完了しています。まだ同期できていません。',
  recovery: 'この操作は中断されました。結果を確認してください。',
}
