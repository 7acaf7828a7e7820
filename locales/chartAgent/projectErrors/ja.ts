/**
 * Japanese failure messages for project operations; undoFailed concerns restoring a project.
 */
export default {
  listFailed: 'プロジェクトを読み込めませんでした',
  createFailed: 'プロジェクトを作成できませんでした',
  renameFailed: 'プロジェクト名を変更できませんでした',
  deleteFailed: 'プロジェクトを削除できませんでした',
  undoFailed: 'プロジェクトを復元できませんでした',
}
