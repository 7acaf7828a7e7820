/**
 * Traditional Chinese block picker text; 第 {a} 塊 expects block numbers, not names.
 */
export default {
  lead: '在{where}新增一塊',
  between: '第 {a} 塊和第 {b} 塊之間',
  end: '最後',
  promptFull: '最多 {n} 個提問',
}
