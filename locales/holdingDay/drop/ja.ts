/**
 * Japanese texts for dropping screenshots; `{n}` counts the files left out.
 */
export default {
  here: '保有銘柄の画面をここにドロップ',
  heic: 'HEIC画像は読み取れません。JPEGまたはPNGで保存してください。',
  imagesOnly: '画像のみ読み取れます',
  ignored: '画像ではない{n}件を除外しました',
}
