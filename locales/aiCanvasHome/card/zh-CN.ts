/**
 * Simplified Chinese canvas card text; block 2 of 5 reads 第 2 / 5 块, and a plain form omits it.
 */
export default {
  never: '还没跑过',
  when: '{day} 收盘 · {time}',
  day: '{day} 收盘',
  running: '正在跑 · 第 {n} / {total} 块',
  runningPlain: '正在跑',
  progress: '看进度',
  failed: '没跑成',
  failedWith: '没跑成 · {headline}',
  edit: '改画布',
  remove: '删除画布',
  removeRunning: '正在跑，跑完再删',
}
