export default {
  catalog: {
    notSaved: 'スクリプトを保存できませんでした。再試行してください。',
    originalMissing: '元のスクリプトがありません。新しいスクリプトとして保存してください。',
    writeNotStarted: '変更を保存できませんでした。再試行してください。',
  },
  runner: {
    cancelled: 'スクリプトの実行をキャンセルしました',
    notReady: 'スクリプトエディターは準備中です。再試行してください。',
  },
}
