// Each question has one word on which its answer depends. The answer deals with it, or names it as left out.
import { afterAll, expect, test } from 'vitest'
import { LANGUAGES, type Texts } from '#local-services/operations/api/languages.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import { openWorkspaces } from '#local-services/operations/agent/requests/workspaces.testing.ts'

/**
 * Awaited at the top of the module, so the services are open before the first test runs. They are
 * opened once for the whole file, since every row of the table asks five questions of them.
 */
const { services, askIn } = await openWorkspaces()
/**
 * Many questions name no instrument and so depend on what this workspace shows. Numbers in the
 * patterns, such as 38 daily bars or an RSI of 51.929, belong to it and have to be looked at again
 * when another workspace is asked.
 */
const ask = askIn('busy')
afterAll(() => services.close())

/** What an answer says that has left out just this. */
const leftOut = (word: string) =>
  new RegExp(`(?:Not taken into account: |没有考虑：|いないもの：|않음: )(?:${word})[.。]$`, 'i')

// One pattern serves five languages, with alternatives for English, simplified Chinese, Japanese
// and Korean. `leftOut` is anchored at the end, so the answer must close with just that one word
// as left out. Dates are those of trading days, not those asked for: 10 January 2026 is a Saturday
// and 20 February falls into a week without trading, so "1/10 to 2/20" is told as 2026-01-12 to
// 2026-02-13. Keep the `g` flag off these patterns: `test` would then remember its position from
// one language to the next.
test.each<{ matters: string; told: RegExp; asked: Texts }>([
  {
    matters: 'a figure that nothing tells',
    told: leftOut('margin requirement|保证金|証拠金|증거금'),
    asked: {
      en: 'What is the margin requirement?',
      'zh-CN': '保证金是多少',
      'zh-TW': '保證金是多少',
      ja: '証拠金はいくらですか',
      ko: '증거금은 얼마예요?',
    },
  },
  {
    matters: 'a figure beside those that are told',
    told: leftOut('gross margin|毛利率|粗利率|매출총이익률'),
    asked: {
      en: 'What was the gross margin last quarter?',
      'zh-CN': '上季度毛利率是多少',
      'zh-TW': '上季度毛利率是多少',
      ja: '前四半期の粗利率は？',
      ko: '지난 분기 매출총이익률은?',
    },
  },
  {
    matters: 'the bare word of a figure',
    told: leftOut('margin|利润率|利益率|이익률'),
    asked: {
      en: 'How high is its margin?',
      'zh-CN': '利润率是多少',
      'zh-TW': '利潤率是多少',
      ja: '利益率は？',
      ko: '이익률은?',
    },
  },
  {
    matters: 'a price beside what only accounts tell',
    told: /previous close|(?:没有考虑：收盘价|いないもの：終値|않음: 종가)[.。]$/,
    asked: {
      en: 'What was the revenue and closing price of AAPL?',
      'zh-CN': 'AAPL的营收和收盘价是多少',
      'zh-TW': 'AAPL的營收和收盤價是多少',
      ja: 'AAPLの売上高と終値は？',
      ko: 'AAPL 매출액과 종가는?',
    },
  },
  {
    matters: 'a place among others',
    told: leftOut('rank|排第几|何位|몇 위'),
    asked: {
      en: 'Where does it rank by market cap?',
      'zh-CN': '市值排第几',
      'zh-TW': '市值排第幾',
      ja: '時価総額は何位？',
      ko: '시가총액 몇 위야?',
    },
  },
  {
    matters: 'when it was',
    told: leftOut('When did it last|最近一次|最後に|마지막'),
    asked: {
      en: 'When did it last hit limit up?',
      'zh-CN': '最近一次涨停是什么时候',
      'zh-TW': '最近一次漲停是什麼時候',
      ja: '最後にストップ高になったのはいつ？',
      ko: '마지막 상한가는 언제였어?',
    },
  },
  {
    matters: 'how long a holiday lasts',
    told: /2027-02-05 – 2027-02-14/,
    asked: {
      en: 'How long is the Spring Festival break?',
      'zh-CN': '春节放几天假',
      'zh-TW': '春節放幾天假',
      ja: '旧正月の休場は何日間？',
      ko: '설날 연휴는 며칠이야?',
    },
  },
  {
    matters: 'the last of several industries',
    told: /\[ref-1\].*(?:Food and beverages|食品饮料).*\[ref-3\]/s,
    asked: {
      en: 'How are banks and food doing today?',
      'zh-CN': '银行和食品今天怎么样',
      'zh-TW': '銀行和食品今天怎麼樣',
      ja: '銀行と食品は今日どうですか',
      ko: '은행과 식품 업종은 오늘 어때?',
    },
  },
  {
    matters: 'a figure behind nothing but a name',
    told: leftOut('inventory|存货|在庫|재고'),
    asked: { en: 'AAPL inventory', 'zh-CN': 'AAPL存货', 'zh-TW': 'AAPL存貨', ja: 'AAPL 在庫', ko: 'AAPL 재고' },
  },
  {
    matters: 'the country of a figure',
    told: leftOut('us|美国|米国|미국'),
    asked: {
      en: 'us cpi release when',
      'zh-CN': '美国CPI几号公布',
      'zh-TW': '美國CPI幾號公布',
      ja: '米国のCPI発表いつ？',
      ko: '미국 CPI 결과',
    },
  },
  {
    matters: 'the length of an average',
    told: /200 ?(?:daily bars|根日K|本移動|개 이동)/,
    asked: {
      en: 'Is it above its 200-day moving average?',
      'zh-CN': '站上200日移动平均线了吗',
      'zh-TW': '站上200日移動平均線了嗎',
      ja: '200日移動平均線を上回っていますか',
      ko: '200일 이동평균선 위에 있나요?',
    },
  },
  {
    matters: 'the end of a span',
    told: /2026-01-05\D+2026-02-27/,
    asked: {
      en: 'How much did it rise from January to February?',
      'zh-CN': '一月到二月涨了多少',
      'zh-TW': '一月到二月漲了多少',
      ja: '1月から2月までどれだけ上がりましたか',
      ko: '1월부터 2월까지 얼마나 올랐어요?',
    },
  },
  {
    matters: 'the end of a span that leaves out its month',
    told: /2026-02-03\D+2026-02-10/,
    asked: {
      en: 'How much did bitcoin rise between February 3 and 10?',
      'zh-CN': '2月3日到10日比特币涨了多少',
      'zh-TW': '2月3日到10日比特幣漲了多少',
      ja: '2月3日から10日まで、ビットコインはどうだった？',
      ko: '2월 3일부터 10일까지 비트코인 어땠어?',
    },
  },
  {
    matters: 'days alone',
    told: /2026-01-12\D+2026-02-13/,
    asked: {
      en: '1/10 to 2/20',
      'zh-CN': '1月10日到2月20日',
      'zh-TW': '1月10日到2月20號',
      ja: '1月10日から2月20日まで',
      ko: '1월 10일부터 2월 20일까지',
    },
  },
  {
    matters: 'the year of a month',
    told: /2025-03-03\D+2025-03-31/,
    asked: {
      en: 'How did it do in March last year?',
      'zh-CN': '去年三月涨了多少',
      'zh-TW': '去年三月漲了多少',
      ja: '去年の3月はどれだけ上がりましたか',
      ko: '작년 3월에 얼마나 올랐어요?',
    },
  },
  {
    matters: 'a name that is not listed',
    told: /not clear which|还不清楚问的是哪个标的|どの銘柄|어느 종목/,
    asked: {
      en: 'How is Tesla doing?',
      'zh-CN': '特斯拉现在怎么样',
      'zh-TW': '特斯拉現在怎麼樣',
      ja: 'テスラの株価は？',
      ko: '테슬라 주가 어때요?',
    },
  },
  {
    matters: 'a code that is not listed',
    told: /not clear which|还不清楚问的是哪个标的|どの銘柄|어느 종목/,
    asked: {
      en: 'Is RIVN up today?',
      'zh-CN': '昨天RIVN有分红吗',
      'zh-TW': '昨天RIVN有分紅嗎',
      ja: '昨日RIVNは下がった?',
      ko: 'RIVN 오늘 올랐어?',
    },
  },
  {
    matters: 'a name without capitals that is not listed',
    told: /not clear which|还不清楚问的是哪个标的|どの銘柄|어느 종목/,
    asked: {
      en: 'How is rivn?',
      'zh-CN': 'rivn现在多少钱',
      'zh-TW': 'rivn現在多少錢',
      ja: 'リビアンの株価は？',
      ko: '리비안 주가 어때?',
    },
  },
  {
    matters: 'such a name beside a figure and days',
    told: /not clear which|还不清楚问的是哪个标的|どの銘柄|어느 종목/,
    asked: {
      en: "rivn's turnover rate in February",
      'zh-CN': 'rivn 2月换手率',
      'zh-TW': 'rivn 2月換手率',
      ja: 'リビアンの2月の売買回転率は？',
      ko: '테슬라 시가총액 최근 3개월',
    },
  },
  {
    matters: 'such a name that stands alone beside days',
    told: /not clear which|还不清楚问的是哪个标的|どの銘柄|어느 종목/,
    asked: {
      en: 'rivn over the last 3 months',
      'zh-CN': '铜上个月',
      'zh-TW': '銅上個月',
      ja: '金、先月からどう動いてる',
      ko: '루닛 최근 3개월',
    },
  },
  {
    matters: 'a week without any trading',
    told: /closed from 2026-02-16|2026-02-16 至 2026-02-22 休市|休場でした|휴장이었습니다/,
    asked: {
      en: 'How did it do the week before last?',
      'zh-CN': '上上周涨了多少',
      'zh-TW': '上上週漲了多少',
      ja: '先々週の値動き',
      ko: '지지난주 흐름은?',
    },
  },
  {
    matters: 'how long it is asked about',
    told: /2026-02-24\D+2026-03-06/,
    asked: {
      en: 'How did it do over the last couple of weeks?',
      'zh-CN': '这两周来表现怎么样',
      'zh-TW': '這兩週來表現怎麼樣',
      ja: 'この2週間どうだった？',
      ko: '지난 2주 얼마나 올랐어?',
    },
  },
  {
    matters: 'whether a price was reached',
    told: /2211\.69\D+1972\.57\D(?!.*(?:Not taken|没有考虑|考慮していない|반영하지))/s,
    asked: {
      en: 'Did it go above 2200 this year?',
      'zh-CN': '今年涨到过2200吗',
      'zh-TW': '今年漲到過2200嗎',
      ja: '今年2200を上回った？',
      ko: '올해 2200 위로 올라갔어?',
    },
  },
  {
    matters: 'the year of a figure that stands by itself',
    told: /2025-12-31/,
    asked: {
      en: '2025 return',
      'zh-CN': '涨幅，2025年',
      'zh-TW': '漲幅，2025年',
      ja: '2025年、上昇率',
      ko: '2025년 상승률',
    },
  },
  {
    matters: 'such a name in the middle of a question',
    told: /not clear which|还不清楚问的是哪个标的|どの銘柄|어느 종목/,
    asked: {
      en: 'did the rblx go up',
      'zh-CN': '昨天沪电跌了没',
      'zh-TW': '昨天祥碩跌了沒',
      ja: '昨日aznは下がりましたか',
      ko: '오늘 루닛 어때?',
    },
  },
  {
    matters: 'one of two that are compared',
    told: /not clear which|还不清楚问的是哪个标的|どの銘柄|어느 종목/,
    asked: {
      en: 'bitcoin or rblx, which rose more',
      'zh-CN': '比特币和阿狸币哪个涨得多',
      'zh-TW': '比特幣和阿狸幣哪個漲得多',
      ja: 'ビットコインとロブロックス、どちらが上がった',
      ko: '비트코인이랑 루닛 중 뭐가 더 올랐어?',
    },
  },
  {
    matters: 'that it is about the chart itself',
    told: /38 (?:daily bars|根日K线)|日足38本|일봉 38개/,
    asked: {
      en: 'What does this chart show?',
      'zh-CN': '这张图说明什么',
      'zh-TW': '這張圖說明什麼',
      ja: 'このチャートは何を示していますか',
      ko: '이 차트는 무엇을 보여줘?',
    },
  },
  {
    matters: 'that something is to be bought here',
    told: /^(?:No orders can be placed here|这里不能下单|ここでは注文できません|여기서는 주문할 수 없습니다)/,
    asked: {
      en: 'How do I buy bitcoin here?',
      'zh-CN': '这里能买股票吗',
      'zh-TW': '這裡可以買股票嗎',
      ja: 'ここで株を買えますか',
      ko: '여기서 비트코인 살 수 있어?',
    },
  },
  {
    matters: 'the day of a volume',
    told: /3\.12[万만]|31\.21K/,
    asked: {
      en: 'Show the volume on February 13',
      'zh-CN': '显示2月13日的成交量',
      'zh-TW': '顯示2月13日的成交量',
      ja: '2月13日の出来高を表示して',
      ko: '2월 13일 거래량 보여줘',
    },
  },
  {
    matters: 'the day of an indicator',
    told: /51\.929/,
    asked: {
      en: 'Show the RSI on February 13',
      'zh-CN': '显示2月13日的RSI',
      'zh-TW': '顯示2月13日的RSI',
      ja: '2月13日のRSI',
      ko: '2월 13일의 RSI 보여줘',
    },
  },
  {
    matters: 'what the help has nothing on',
    told: /has nothing on this|没有相关内容|該当する説明がありません|관련 내용이 없습니다/,
    asked: {
      en: 'How do I print the chart?',
      'zh-CN': '怎么把图表打印出来',
      'zh-TW': '怎麼把圖表打印出來',
      ja: 'チャートを印刷する方法は？',
      ko: '차트 인쇄는 어떻게 하나요?',
    },
  },
])('$matters', async ({ told, asked }) => {
  // Filled language by language and judged after the loop, so a wrong answer in one language does
  // not keep the others from being asked.
  const answers: Partial<Texts> = {}
  // The questions go out one after another, each awaited before the next. The order of the
  // languages does not matter to the checks below, which look answers up by language or go through
  // them all.
  for (const language of LANGUAGES) {
    // A question in traditional characters is answered in simplified Chinese. This is why the
    // patterns need no traditional words, and why the two Chinese answers can be compared letter
    // by letter further down.
    const responseLanguage = language === 'zh-TW' ? 'zh-CN' : language
    // The language of the question and that of the answer are set apart here: the text comes from
    // `asked`, the wording of the answer from `responseLanguage`.
    const { answer } = await ask(asked[language], { responseLanguage })
    // It repeats words in the user's own script.
    answers[language] = language === 'zh-TW' ? simplifiedText(answer.interpretation) : answer.interpretation
  }
  // Keeps the pairs of language and answer that miss the pattern. Compared with an empty list, a
  // failure shows which languages went wrong and what they said, where a bare true or false would
  // hide both.
  expect(Object.entries(answers).filter(([, answer]) => !told.test(answer))).toEqual([])
  // Stricter than the pattern: both scripts must lead to the same answer down to the last
  // character. This holds even where the two questions are worded differently, as with 能买 and 可以買
  // in the row about buying.
  expect(answers['zh-TW']).toBe(answers['zh-CN'])
})

// The instrument stands behind the second figure only. Read piece by piece, "the RSI" would name
// nothing and fall back to the instrument of the workspace.
test('what is named at the end of a list belongs to all of it', async () => {
  // Two figures of different kinds are asked for, an indicator of the bars and an entry of the
  // accounts, so the name has to reach across from one to the other.
  const { answer } = await ask('What was the RSI, revenue of AAPL?')
  // The pattern collects both names in the order in which they appear. Exactly two mentions of
  // Qiaomo Software, which is AAPL here, are expected, so a single Lanchuan Spirits anywhere in
  // the answer fails the test. An answer with neither name gives null, which fails as well.
  expect(answer.interpretation.match(/Qiaomo Software|Lanchuan Spirits/g)).toEqual([
    'Qiaomo Software',
    'Qiaomo Software',
  ])
})
