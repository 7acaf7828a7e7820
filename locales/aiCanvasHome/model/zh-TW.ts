/**
 * Traditional Chinese model notes; {name} is the substitute the canvas writes with.
 */
export default {
  shared: '複盤和圖表 Agent 共用這個選擇',
  slow: '畫布不支援：深度推理關不掉，太慢',
  instead: '畫布會用 {name} 寫',
  noneInstead: '畫布不支援這個模型，請換一個',
}
