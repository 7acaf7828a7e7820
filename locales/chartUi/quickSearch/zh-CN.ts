/**
 * Simplified Chinese search texts; the notice says even familiar codes are fictional.
 */
export default {
  label: '匹配的标的',
  searching: '搜索中…',
  noMatch: '没有匹配的标的',
  invented: '这里的公司都是虚构的，你熟悉的代码也不例外。',
  failed: '搜索失败',
}
