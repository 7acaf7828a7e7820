/**
 * Simplified Chinese consent texts; `failed` means the consent was not saved, not that it was
 * refused.
 */
export default {
  title: '允许 Agent 发送你的问题？',
  body: '回答由另一台机器上的语言模型撰写。它会收到你的问题、所问的图表，以及为回答读取的数据。',
  version: '版本 {version}',
  document: {
    AI_DATA_PROCESSING: '语言模型数据处理说明',
  },
  later: '暂不',
  accept: '同意',
  failed: '未能保存你的同意。请稍后重试。',
}
