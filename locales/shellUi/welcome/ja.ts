/**
 * Japanese welcome texts; the product name keeps Latin letters and takes a particle directly.
 */
export default {
  title: 'Kestruneへようこそ',
  description: '相場の確認、分析、振り返りのためのワークスペースです。',
  language: '表示言語',
}
