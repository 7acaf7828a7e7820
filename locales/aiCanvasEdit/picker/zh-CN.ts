/**
 * Simplified Chinese block picker text; 第 {a} 块 expects block numbers, not names.
 */
export default {
  lead: '在{where}添加一块',
  between: '第 {a} 块和第 {b} 块之间',
  end: '最后',
  promptFull: '最多 {n} 个提问',
}
