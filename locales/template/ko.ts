/**
 * Gives each script template its Korean title and description under the ids that the Japanese and
 * Chinese files use too. `viewTexts.ts` loads it eagerly with the rest of `template`, so the texts
 * are there without a separate request by a screen. The numbers in the texts are plain words, not
 * slots: 14, 3, 3 for the slow stochastic and S1~S3, R1~R3 for the pivots have to be edited by
 * hand in each language if the rules they describe change. Crossing entries come in two kinds. One
 * kind trades one line against another or against zero, as MACD and ROC do; the other buys above
 * the oversold line and sells below the overbought line, and warns that a weak market can mean
 * long holding.
 */
export default {
  'pine-click-anchored-vwap': {
    title: '앵커드 VWAP (클릭 지정)',
    description:
      '돌파 지점이나 거래량이 실린 저점 등 선택한 봉부터의 평균 매입가를 보여 줍니다. 봉을 우클릭하면 기준점을 바꿀 수 있습니다.',
  },
  'pine-stochastic': {
    title: '스토캐스틱',
    description: '슬로우 스토캐스틱(14, 3, 3, KDJ와 다름)입니다. 과매수·과매도 구간의 %K와 %D 교차를 표시합니다.',
  },
  'pine-pivot-points': {
    title: '클래식 피벗 지지·저항',
    description: '전 거래일의 고가, 저가, 종가로 PP, S1~S3, R1~R3을 계산합니다. 값은 하루 동안 변하지 않습니다.',
  },
  'pine-chandelier-exit': {
    title: 'ATR 트레일링 스톱',
    description: '고가·저가(샹들리에) 또는 종가에서 ATR 배수만큼 떨어져 따라가는 손절선입니다. 추세 전환을 표시합니다.',
  },
  'pine-ma-crossover-strategy': {
    title: '이동평균 교차',
    description: '단기 EMA가 장기 EMA를 상향 돌파하면 매수하고 하향 돌파하면 매도합니다.',
  },
  'pine-rsi-strategy': {
    title: 'RSI 과매수·과매도',
    description:
      'RSI 지표가 과매도선을 상향 돌파하면 매수하고 과매수선을 하향 돌파하면 매도합니다. 약세장에서는 오래 보유할 수 있습니다.',
  },
  'pine-stochastic-strategy': {
    title: '스토캐스틱 교차',
    description: '%K가 %D를 상향 돌파하면 매수하고 하향 돌파하면 매도합니다.',
  },
  'pine-macd-strategy': {
    title: 'MACD 시그널 교차',
    description: 'MACD가 시그널선을 상향 돌파하면 매수하고 하향 돌파하면 매도합니다.',
  },
  'pine-supertrend-strategy': {
    title: 'SuperTrend 추세',
    description: 'SuperTrend가 상승으로 전환하면 매수하고 하락으로 전환하면 매도합니다.',
  },
  'pine-kdj-strategy': {
    title: 'KDJ 교차',
    description: 'K선이 D선을 상향 돌파하면 매수하고 하향 돌파하면 매도합니다.',
  },
  'pine-cci-strategy': {
    title: 'CCI 과매수·과매도',
    description:
      'CCI 지표가 과매도선을 상향 돌파하면 매수하고 과매수선을 하향 돌파하면 매도합니다. 약세장에서는 오래 보유할 수 있습니다.',
  },
  'pine-wr-strategy': {
    title: '윌리엄스 %R',
    description:
      'Williams %R 지표가 과매도선을 상향 돌파하면 매수하고 과매수선을 하향 돌파하면 매도합니다. 약세장에서는 오래 보유할 수 있습니다.',
  },
  'pine-obv-strategy': {
    title: 'OBV',
    description: 'OBV가 이동평균선을 상향 돌파하면 매수하고 하향 돌파하면 매도합니다.',
  },
  'pine-roc-strategy': {
    title: 'ROC 변화율',
    description: 'ROC가 0선을 상향 돌파하면 매수하고 하향 돌파하면 매도합니다.',
  },
  'pine-trix-strategy': {
    title: 'TRIX',
    description: 'TRIX가 시그널선을 상향 돌파하면 매수하고 하향 돌파하면 매도합니다.',
  },
  'pine-sar-strategy': {
    title: '파라볼릭 SAR',
    description: '가격이 SAR를 상향 돌파하면 매수하고 하향 돌파하면 매도합니다.',
  },
  'pine-bias-strategy': {
    title: 'BIAS 이격도',
    description:
      'BIAS 지표가 과매도선을 상향 돌파하면 매수하고 과매수선을 하향 돌파하면 매도합니다. 약세장에서는 오래 보유할 수 있습니다.',
  },
  'pine-psy-strategy': {
    title: 'PSY 투자심리선',
    description:
      'PSY 지표가 과매도선을 상향 돌파하면 매수하고 과매수선을 하향 돌파하면 매도합니다. 약세장에서는 오래 보유할 수 있습니다.',
  },
  'pine-emv-strategy': {
    title: 'EMV',
    description: 'EMV가 0선을 상향 돌파하면 매수하고 하향 돌파하면 매도합니다.',
  },
}
