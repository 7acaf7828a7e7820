/**
 * Japanese review notices; {names} comes last, so a long list stays readable.
 */
export default {
  watchListFull: '監視銘柄は{max}銘柄までです。追加しなかった銘柄：{names}',
  pendingSync: '一部の変更は未同期です。この端末には保存されています',
  ledgerCleared: '別の端末で保有銘柄の台帳が消去されたため、この端末の記録も削除しました',
}
