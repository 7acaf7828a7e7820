/**
 * Simplified Chinese texts for dropping screenshots; `{n}` counts the files left out.
 */
export default {
  here: '把持仓截图拖到这里',
  heic: '无法读取 HEIC 图片，请另存为 JPEG 或 PNG。',
  imagesOnly: '只能读取图片',
  ignored: '已忽略 {n} 个非图片文件',
}
