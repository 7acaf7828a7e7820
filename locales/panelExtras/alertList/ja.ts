/**
 * Japanese alert source names; with a timeframe, the cross label drops インジケーター and stays short.
 */
export default {
  unnamed: '名称未設定',
  scriptSource: 'スクリプト {name}',
  patternSource: 'パターン {name}',
  divergence: 'ダイバージェンス',
  divergenceTf: '{timeframe}のダイバージェンス',
  indicatorCross: 'インジケーターのクロス',
  indicatorCrossTf: '{timeframe}のクロス',
  drawing: '描画',
  drawingSource: '描画 {id}',
}
