/**
 * Japanese units attach without a space: 5 and minute give "5分足".
 */
export default {
  unit: { minute: '分足', hour: '時間足', day: '日足', week: '週足', month: 'か月足' },
}
