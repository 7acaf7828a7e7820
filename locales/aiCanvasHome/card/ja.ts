/**
 * Japanese canvas card text; shorter forms cover a run without block progress or a failure without
 * a headline.
 */
export default {
  never: 'まだ実行していません',
  when: '{day}終値 · {time}',
  day: '{day}終値',
  running: '実行中 · ブロック{n}/{total}',
  runningPlain: '実行中',
  progress: '進み具合',
  failed: '実行に失敗',
  failedWith: '実行に失敗 · {headline}',
  edit: 'キャンバスを編集',
  remove: 'キャンバスを削除',
  removeRunning: '実行中。終わってから削除できます',
}
