/**
 * Labels the appearance settings and drawing conflicts in Japanese. gpuDesc and gpuCrashed both
 * say that a change waits for the next start. The confirmations limit the replacement to one
 * instrument and warn that it is final.
 */
export default {
  title: '外観',
  theme: 'テーマ',
  zoom: '表示倍率',
  zoomDesc: '文字やボタンの大きさを変更します。',
  gpu: 'ハードウェアアクセラレーション',
  gpuDesc: '画面とチャートをグラフィックカードで描画します。変更は次回の起動時に反映されます。',
  gpuCrashed:
    'グラフィックドライバーが繰り返しクラッシュしたため、自動的にオフにしました。変更は次回の起動時に反映されます。',
  gpuFailed: 'ハードウェアアクセラレーションの設定を保存できませんでした',
  syncConflictTitle: '描画の競合',
  syncConflictDescription: 'これらの描画はこの端末と別の端末の両方で変更されました。残す内容を選んでください。',
  syncConflictDrawing: '描画',
  syncConflictKeepLocal: 'この端末を残す',
  syncConflictUseRemote: 'クラウドを使う',
  syncConflictKeepLocalConfirm: 'この銘柄のクラウド上の描画を、この端末の描画で置き換えます。元に戻せません。',
  syncConflictUseRemoteConfirm: 'この銘柄のこの端末の描画を、クラウド上の描画で置き換えます。元に戻せません。',
}
