/**
 * Traditional Chinese consent texts; `AI_DATA_PROCESSING` stays untranslated because it is a key,
 * not text.
 */
export default {
  title: '允許 Agent 傳送你的問題？',
  body: '回答由另一台機器上的語言模型撰寫。它會收到你的問題、所問的圖表，以及為回答讀取的資料。',
  version: '版本 {version}',
  document: {
    AI_DATA_PROCESSING: '語言模型資料處理說明',
  },
  later: '暫不',
  accept: '同意',
  failed: '未能儲存你的同意。請稍後重試。',
}
