export default {
  unsavable: '回答のこの部分は保存できません',
  inProgress: '回答はまだ作成中です。完了してから保存してください。',
  notFound: 'この回答はすでに削除されています',
  disabled: '現在、回答をレビュー手順として保存できません',
  failed: '保存できませんでした。もう一度お試しください。',
}
