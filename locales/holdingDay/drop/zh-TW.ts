/**
 * Traditional Chinese texts for dropping screenshots; `{n}` counts the files left out.
 */
export default {
  here: '把持股截圖拖到這裡',
  heic: '無法讀取 HEIC 圖片，請另存為 JPEG 或 PNG。',
  imagesOnly: '只能讀取圖片',
  ignored: '已忽略 {n} 個非圖片檔案',
}
