/**
 * Traditional Chinese canvas card text; block 2 of 5 reads 第 2 / 5 塊, and a plain form omits it.
 */
export default {
  never: '還沒跑過',
  when: '{day} 收盤 · {time}',
  day: '{day} 收盤',
  running: '正在跑 · 第 {n} / {total} 塊',
  runningPlain: '正在跑',
  progress: '看進度',
  failed: '沒跑成',
  failedWith: '沒跑成 · {headline}',
  edit: '改畫布',
  remove: '刪除畫布',
  removeRunning: '正在跑，跑完再刪',
}
