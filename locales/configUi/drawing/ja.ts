/**
 * Labels the drawing toolbar in Japanese. One deletedAll form serves every count, because the
 * counter 件 does not inflect: 1件 and 3件 read equally well.
 */
export default {
  title: '描画ツール',
  groupTooltip: '{label} · ダブルクリックで連続描画',
  derivedAxisUnsupported: 'このチャートタイプでは描画できません',
  collapse: '描画ツールを折りたたむ',
  expand: '描画ツールを展開',
  magnet: 'マグネット',
  magnetModes: {
    off: 'オフ',
    weak: '弱',
    strong: '強',
  },
  lockAll: 'すべての描画をロック',
  deleteAll: 'すべての描画を削除',
  deletedAll: '{count}件の描画を削除しました',
  undo: '元に戻す',
  redo: 'やり直し',
}
