/**
 * Holds the Japanese texts for choosing, adding, pinning and deleting timeframes. `short` has the
 * compact labels, so a count of 5 in `{count}分` reads 5分.
 */
export default {
  "title": "時間足",
  "custom": "カスタム時間足",
  "count": "数値",
  "unit": "単位",
  "add": "追加",
  "countError": "1〜{max}の整数を入力してください。",
  "deleteAria": "{label}を削除",
  "deleteTitle": "時間足を削除",
  "deleteMessage": "{label}を表示中のチャートは日足に戻ります。",
  "pinLimitToast": "固定できる時間足は{limit}件までです",
  "pinnedTip": "ツールバーに固定",
  "unpinned": "固定を解除",
  "unavailable": "利用不可",
  "unsupportedTip": "この銘柄では{label}を利用できません",
  "short": {
    "minutes": "{count}分",
    "hours": "{count}時間",
    "1d": "日足",
    "1w": "週足",
    "1mo": "月足",
    "1q": "四半期",
    "1y": "年足"
  }
}
