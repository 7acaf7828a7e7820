/*
 * Supplies the kit page with sample texts in the current locale. Each entry of the table holds one
 * text per locale, and the hook picks the same column from all entries. The result is a plain
 * object from key to text, so callers can write words.save or look a word up by a computed key.
 */
import type { Locale } from '#app/i18n/locale.ts'
import { useI18n } from '#app/i18n/useI18n.ts'

/**
 * The order here is the order of the texts in every entry below. Moving a locale means moving its
 * text in each entry, and a new locale needs a text at the same position everywhere.
 */
const COLUMNS: Locale[] = ['en', 'zh-CN', 'zh-TW', 'ja', 'ko']

/** Sample texts of real length. They stay out of the catalogues, which ship with the product. */
const WORDS = {
  save: ['Save', '保存', '儲存', '保存', '저장'],
  cancel: ['Cancel', '取消', '取消', 'キャンセル', '취소'],
  reset: ['Reset', '重置', '重設', 'リセット', '초기화'],
  remove: ['Delete', '删除', '刪除', '削除', '삭제'],
  name: ['Name', '名称', '名稱', '名前', '이름'],
  nameHint: ['Shown in the notification', '显示在通知中', '顯示在通知中', '通知に表示されます', '알림에 표시됩니다'],
  price: ['Price', '价格', '價格', '価格', '가격'],
  period: ['Period', '周期', '週期', '期間', '기간'],
  periodError: [
    'Enter a number from 2 to 250',
    '请输入 2 到 250 的数字',
    '請輸入 2 到 250 的數字',
    '2〜250の数値を入力してください',
    '2~250 사이의 숫자를 입력하세요',
  ],
  search: [
    'Search name or code',
    '搜索名称或代码',
    '搜尋名稱或代碼',
    '銘柄名またはコードで検索',
    '종목명 또는 코드 검색',
  ],
  note: ['Note', '备注', '備註', 'メモ', '메모'],
  stocks: ['Stocks', '股票', '股票', '株式', '주식'],
  crypto: ['Crypto', '加密货币', '加密貨幣', '暗号資産', '가상자산'],
  futures: ['Futures', '期货', '期貨', '先物', '선물'],
  linear: ['Linear', '线性', '線性', '線形', '선형'],
  log: ['Log', '对数', '對數', '対数', '로그'],
  percent: ['Percent', '百分比', '百分比', 'パーセント', '퍼센트'],
  average: ['Moving average', '均线', '均線', '移動平均線', '이동평균선'],
  grid: ['Grid lines', '网格线', '格線', 'グリッド線', '격자선'],
  magnet: ['Magnet', '磁吸', '磁吸', 'マグネット', '자석'],
  inputs: ['Inputs', '参数', '參數', 'パラメーター', '입력값'],
  style: ['Style', '样式', '樣式', 'スタイル', '스타일'],
  visibility: ['Visibility', '可见性', '可見性', '表示設定', '표시 설정'],
  watchlist: ['Watchlist', '自选股', '自選股', 'ウォッチリスト', '관심종목'],
  delayed: ['Delayed', '延迟', '延遲', '遅延', '지연'],
  live: ['Live', '实时', '即時', 'リアルタイム', '실시간'],
  behind: [
    'Quotes are 15 minutes behind',
    '行情延迟 15 分钟',
    '行情延遲 15 分鐘',
    '株価は15分遅れです',
    '시세가 15분 지연됩니다',
  ],
  empty: ['No instruments yet', '还没有标的', '還沒有標的', '銘柄がありません', '종목이 없습니다'],
  emptyHint: [
    'Add the markets you follow.',
    '添加你关注的市场。',
    '加入你關注的市場。',
    '注目する市場を追加してください。',
    '관심 있는 시장을 추가하세요.',
  ],
  add: ['Add instrument', '添加标的', '加入標的', '銘柄を追加', '종목 추가'],
  editAlert: ['Edit alert', '编辑预警', '編輯警示', 'アラートを編集', '시세 알림 편집'],
  removeAlert: ['Delete alert', '删除预警', '刪除警示', 'アラートを削除', '시세 알림 삭제'],
  removeQuestion: [
    'Delete this alert?',
    '删除这条预警？',
    '刪除這則警示？',
    'このアラートを削除しますか？',
    '이 시세 알림을 삭제할까요?',
  ],
  removeWarning: [
    'It stops on every device. This cannot be undone.',
    '它将在所有设备上停止，且无法撤销。',
    '它將在所有裝置上停止，且無法復原。',
    'すべての端末で停止します。元に戻せません。',
    '모든 기기에서 중지되며 되돌릴 수 없습니다.',
  ],
  instrument: ['Instrument', '标的', '標的', '銘柄', '종목'],
  alertCreated: ['Alert created', '预警已创建', '警示已建立', 'アラートを作成しました', '시세 알림을 만들었습니다'],
  saveFailed: [
    'Could not save the layout',
    '布局保存失败',
    '版面儲存失敗',
    'レイアウトを保存できませんでした',
    '레이아웃을 저장하지 못했습니다',
  ],
  undo: ['Undo', '撤销', '復原', '元に戻す', '실행 취소'],
  moveToGroup: ['Move to group', '移至分组', '移至群組', 'グループに移動', '그룹으로 이동'],
  fullScreen: ['Full screen', '全屏', '全螢幕', '全画面', '전체 화면'],
  offline: [
    'The connection was lost.',
    '网络连接已断开。',
    '網路連線已中斷。',
    '接続が切れました。',
    '연결이 끊어졌습니다.',
  ],
}

/**
 * Derived from the table, so a misspelt key fails at compile time and a new entry is available
 * without a second declaration.
 */
type Words = Record<keyof typeof WORDS, string>

export function useWords(): Words {
  // For 'zh-TW' the column is 2, which makes words.save '儲存'. A locale that COLUMNS lacks would
  // give -1 and leave every word undefined, so the list has to cover all locales in use.
  const column = COLUMNS.indexOf(useI18n().locale)
  // Object.entries and Object.fromEntries lose the exact keys, hence the cast. It also hides a
  // text missing from an entry, which the compiler won't report. A new object is built on each
  // call, so it should not serve as an effect dependency.
  return Object.fromEntries(Object.entries(WORDS).map(([key, texts]) => [key, texts[column]])) as Words
}
