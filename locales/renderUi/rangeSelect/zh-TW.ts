/**
 * Names the selected range for AI attribution in Traditional Chinese.
 */
export default { previewName: 'AI 歸因區間' }
