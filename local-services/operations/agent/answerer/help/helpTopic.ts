// How the program itself is used, for whoever asks without a language model.
import { wordsIn, type HelpText } from '#local-services/operations/agent/tools/member/searchHelp.ts'
import type { Language, Texts } from '#local-services/operations/api/languages.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import {
  explainIndicator,
  withShownNames,
} from '#local-services/operations/agent/answerer/question/names/indicatorNames.ts'
import { indicatorsIn } from '#local-services/operations/agent/answerer/question/names/indicatorsInQuestion.ts'
import { companiesMissing } from '#local-services/operations/agent/answerer/question/names/namesInQuestion.ts'
import type { Topic } from '#local-services/operations/agent/answerer/Topic.ts'
import { figuresNotTold } from '#local-services/operations/agent/answerer/question/figureWords.ts'
import { anyWordOf, holdsAny, withoutWords } from '#local-services/operations/agent/answerer/question/words.ts'

const MAX_TOLD = 5
/** A lesson is longer than an answer should be. */
const MAX_TEXT_LENGTH = 160

const FIRST_STEPS: Texts = {
  'zh-CN': '可以从这些开始，「帮助」里的新手任务会指出每一项的位置：',
  'zh-TW': '可以從這些開始，「說明」裡的新手任務會指出每一項的位置：',
  en: 'Begin with these. The first steps under "Help" show where each is done:',
  ja: 'まずはここから始めてください。「ヘルプ」のはじめの一歩で、それぞれの場所が分かります：',
  ko: "여기부터 시작하세요. '도움말'의 시작하기에서 각각의 위치를 볼 수 있습니다:",
}

const FOUND: Texts = {
  'zh-CN': '帮助里有这些相关内容：',
  'zh-TW': '說明裡有這些相關內容：',
  en: 'The help says:',
  ja: 'ヘルプには次の説明があります：',
  ko: '도움말에 다음 내용이 있습니다:',
}

const NOTHING: Texts = {
  'zh-CN': '帮助里没有相关内容。可以换个说法，或在「帮助」里查看快捷键。',
  'zh-TW': '說明裡沒有相關內容。可以換個說法，或在「說明」裡查看快速鍵。',
  en: 'The help has nothing on this. Ask in other words, or see the keyboard shortcuts under "Help".',
  ja: 'ヘルプに該当する説明がありません。別の言葉で聞くか、「ヘルプ」のショートカットを確認してください。',
  ko: "도움말에 관련 내용이 없습니다. 다른 말로 묻거나 '도움말'에서 단축키를 확인하세요.",
}

const SENTENCE_END = /[。！？]|[.!?](?=\s)/

/** They ask about the program as a whole. */
const ABOUT_ALL = anyWordOf({
  'zh-CN': '工作区|这个软件|这个程序|能做什么',
  'zh-TW': '这个软体|这个程式',
  en: 'workspace|program|app|get started|what can you do',
  ja: 'ワークスペース|このソフト|このアプリ|何ができ',
  ko: '작업 공간|이 프로그램|이 앱|무엇을 할 수',
})

export const NO_ORDERS: Texts = {
  'zh-CN': '这里不能下单。已经成交的，可以记进自选股旁的「持仓」；想等一个价位，可以说「到 2000 提醒我」。',
  'zh-TW': '這裡不能下單。已經成交的，可以記進自選股旁的「持股」；想等一個價位，可以說「到 2000 提醒我」。',
  en: 'No orders can be placed here. Record a trade that you have made under "Holdings" beside the watchlist, or wait for a price: "Alert me at 2000".',
  ja: 'ここでは注文できません。約定した取引はウォッチリストの隣の「保有」に記録できます。価格を待つ場合は「2000になったら知らせて」と頼めます。',
  ko: "여기서는 주문할 수 없습니다. 체결한 거래는 관심종목 옆의 '보유'에 기록하세요. 가격을 기다리려면 '2000이 되면 알려 줘'라고 하세요.",
}

const TRADED_EN = String.raw`(?:trade(?! with| the)|(?:buy|sell|purchase|invest in) (?!it\b|this\b|that\b|now\b|more\b|the (?:dip|rip|breakout)\b)\w+)`
const HERE_EN = String.raw`(?:here|(?:on|in|with) this (?:app|site|platform|program))`
/** "100股", "How do I buy bitcoin?", "Can I trade here?", "这里能买股票吗". 这里能买吗 asks for advice about a price. */
export const ASKS_FOR_ORDERS = new RegExp(
  [
    String.raw`^\W*[加减]?\d+ ?(?:股|手|株|주|shares)[^\p{L}]*$`,
    String.raw`\b(?:how|where) (?:do|can|could|would) (?:i|we|you) (?:actually )?${TRADED_EN}\b`,
    String.raw`\b(?:can|could|may) (?:i|we|you) (?:also |actually )?(?:${TRADED_EN}\b[^?]*\b|(?:buy|sell) )${HERE_EN}\b`,
    String.raw`(?:怎么|如何|哪[里儿]?|[在从](?:这里|这儿|这上面))(?:可以|能)?(?:在?(?:这里|这儿|这上面))?(?:购?买|卖|交易)(?:股票|基金|[美港]股|\p{Script=Han}{1,4}[币股])`,
    '(?:这里|这儿|这上面|这个?(?:软件|平台|程序))[^，。]{0,4}[能可][^，。]{0,4}(?:交易|下单|(?:购?买|卖)(?![吗点入出]|进去))',
    'ここで[^。]*(?:買え|売れ|取引でき|注文でき|売買でき)|(?:を|って|は)(?:どうやって|どこで)(?:買|売)[ういえるれ]',
    '여기(?:서|에서)? ?[^.?]*(?:(?:살|팔|거래할|매수할|매도할|주문할) ?수|거래 ?(?:가능|돼|되))',
    '(?:어떻게|어디서) (?:사(?:요|나요|야|지)|팔(?:아요|아야|지)|살 수|매수|매도|주문)',
  ].join('|'),
  'iu',
)

/** "How do I hide my drawings?", "我画的线不见了": the help tells what can be done with them. */
const HANDLES_DRAWINGS = [
  String.raw`\bhow (?:do|can|to)\b|\bcan i\b|\bdo (?:others|other people)\b|\b(?:saved?|go|gone|vanish\w*|disappear\w*)\b`,
  '怎么(?!样)|如何|[删存]|同步|手机|不见',
  'には[？?]?$|方法|保存|消え',
  '어떻게|방법|는 법|저장|사라',
].join('|')
/**
 * Asks for the timeframe, the indicators or the drawings of the user's chart: "my line", "我画的", "引いた線". 帮我画的 was
 * drawn by somebody else.
 */
export const OWN_ON_CHART = new RegExp(
  `^(?![^]*(?:${HANDLES_DRAWINGS}))[^]*(?:${[
    String.raw`\bmy (?:own )?(?:(?:trend|support|resistance|horizontal) ?)?(?:lines?|drawings?)\b|\b(?:lines?|drawings?) (?:that )?i(?:['’]ve| have)? (?:drew|drawn|made)\b`,
    String.raw`\b(?:what|which) (?:drawings?|lines?|indicators?|studies) (?:do i have|have i|are (?:there |shown |active )?on (?:the|my|this) chart)\b`,
    String.raw`\b(?:what|which) (?:time ?frame|interval) (?:am i|is (?:this|(?:the|my|this) chart)\b|do i have)`,
    '(?<![帮给替])我(?:自己|刚才|刚刚|之前|昨天)?画的|我的(?:趋势线|水平线|画线|绘图)|图[上里中](?:加了|开了|用了|显示了|有|显示的是)(?:哪些|什么)(?:指标|画线|绘图)|(?:现在|当前|这张图)(?:看的)?(?:是|用的是?)(?:(?:什么|哪个|几分钟)周期(?![股的])|几分钟?[图线K])',
    '(?:引|描)いた(?:トレンド)?(?:線|ライン)|自分の(?:トレンドライン|ライン|線|描画)|(?:どの|何の|どんな)(?:インジケーター|描画)が(?:表示|入って|あ)|(?:今|この(?:チャート)?)は?(?:何分|何時間|どの時間|何の)足',
    '내가 (?:그은|그린)|내 (?:추세선|드로잉)|차트에 (?:무슨|어떤) (?:지표|드로잉|선)|지금 (?:무슨|몇 ?분) ?봉',
  ].join('|')})`,
  'i',
)

const SIMULATED: Texts = {
  'zh-CN': '行情是模拟的，公司也是虚构的：这里没有真实价格，也不会下单。',
  'zh-TW': '行情是模擬的，公司也是虛構的：這裡沒有真實價格，也不會下單。',
  en: 'The markets are simulated, and the companies are invented: there are no real prices here, and no orders.',
  ja: '市場はシミュレーションで、企業も架空です。実際の価格ではなく、注文も行いません。',
  ko: '시장은 시뮬레이션이고 기업도 가상입니다. 실제 시세가 아니며 주문도 하지 않습니다.',
}

/** What no text of the program's own tells, because it is done outside of it. */
const OUTSIDE: readonly { words: RegExp; told: Texts }[] = [
  {
    words: OWN_ON_CHART,
    told: {
      'zh-CN': '图表自己的周期、指标和画线，这里说不了，图上就能看到。',
      'zh-TW': '圖表自己的週期、指標和繪圖，這裡說不了，圖上就看得到。',
      en: "The chart's own timeframe, indicators and drawings can't be told here. The chart shows them.",
      ja: 'チャートの時間足、インジケーター、描画は、ここではお答えできません。チャートに表示されています。',
      ko: '차트의 주기, 지표, 드로잉은 여기서 알려 드릴 수 없습니다. 차트에서 볼 수 있습니다.',
    },
  },
  {
    // An order, or a trade that has been made ("I sold half of my Tesla yesterday"), but no question about one.
    words:
      /^\W*(?:(?:i|i've|we) )?(?:just |have |already )*(?:bought|sold|picked up)\b[^?]*$|^[^?？吗怎为何什]*(?:[买卖]了|买[入进]|卖[掉出]|加了|加码)[^?？吗怎为何什]*$|(?:買|売)(?:っ|い足し|いまし|りまし)[^?？か]*た。?$|(?:샀|팔았|매수했|매도했)(?:어|어요|습니다|다)\.?$|(?:买入|卖出|买进|买|卖)\s*(?:了)?\s*\d+\s*(?:股|手|个)|^\W*(?:请|帮我|给我)*(?:买入|买进|卖出|买|卖)[^，。？?]{1,10}\d+\s*(?:股|手)|\b(?:buy|sell|bought|sold)\s+(?:me\s+)?\d+|^\W*(?:please )?sell (?:everything|all)\b|下单|place an order/i,
    told: NO_ORDERS,
  },
  { words: ASKS_FOR_ORDERS, told: NO_ORDERS },
  {
    words:
      /真实(?:的)?(?:数据|行情|价格)|真实(?:的)?(?:资料|行情|价格)|(?:数据|资料|行情|价格|股价|公司|股票)(?:都)?是真|真实存在|real (?:data|prices|market|money|compan|stocks|shares)|(?:data|prices|quotes|companies|stocks|shares)(?: here)? real\b|data come from|\bdelayed\b|(?:数据|资料)(?:是|都是)?从哪|行情是?从哪[里儿]?来|(?:行情|数据|报价)(?:有|会)?(?:延迟|延时)|本物|実在|データはどこから|遅延|진짜|실제 (?:데이터|시세|기업|회사)|데이터는 어디|지연/i,
    told: SIMULATED,
  },
  {
    words: /语言模型|大模型|language model|\bllm\b|言語モデル|언어 모델/i,
    told: {
      'zh-CN':
        '启动服务时用 `KESTRUNE_MODEL_URL` 和 `KESTRUNE_MODEL_NAME` 指定模型服务器，README 里有例子。之后就可以在这个面板里选择模型。',
      'zh-TW':
        '啟動服務時用 `KESTRUNE_MODEL_URL` 和 `KESTRUNE_MODEL_NAME` 指定模型伺服器，README 裡有例子。之後就可以在這個面板裡選擇模型。',
      en: "Start the services with `KESTRUNE_MODEL_URL` and `KESTRUNE_MODEL_NAME`, which name the model's server; the README has an example. Then this panel lets you choose the model.",
      ja: 'サービスの起動時に`KESTRUNE_MODEL_URL`と`KESTRUNE_MODEL_NAME`でモデルのサーバーを指定します。例はREADMEにあります。その後、このパネルでモデルを選べます。',
      ko: '서비스를 시작할 때 `KESTRUNE_MODEL_URL`과 `KESTRUNE_MODEL_NAME`으로 모델 서버를 지정합니다. 예는 README에 있습니다. 그러면 이 패널에서 모델을 고를 수 있습니다.',
    },
  },
  {
    words:
      /数据.*(?:存|放|备份|保存)|(?:存|备份).*数据|资料.*(?:存|放|备份)|data (?:stored|kept|saved)|back ?up|データ.*保存|データの場所|데이터.*(?:저장|위치)/i,
    told: {
      'zh-CN': '服务存下的一切都在 `.data` 文件夹里。先停止服务，再复制这个文件夹，就是完整的备份。',
      'zh-TW': '服務儲存的一切都在 `.data` 資料夾裡。先停止服務，再複製這個資料夾，就是完整的備份。',
      en: 'Everything that the services store lies in the folder `.data`. Stop them before you copy it.',
      ja: 'サービスが保存するデータはすべて`.data`フォルダにあります。コピーする前にサービスを停止してください。',
      ko: '서비스가 저장하는 모든 것은 `.data` 폴더에 있습니다. 복사하기 전에 서비스를 중지하세요.',
    },
  },
  {
    words:
      /同步到|怎么同步|另一台|换手机|手机上(?:也?能|也?可以|怎么)|\bsync\b|another device|on (?:my|a|the) phone|同期|スマホで|동기화|(?:휴대폰|핸드폰|스마트폰)에서/i,
    told: {
      'zh-CN':
        '这里的服务只在这台电脑上运行，其他设备打不开。在这台电脑的另一个浏览器或桌面窗口里登录同一个账号，自选、绘图、预警和设置都会跟过来。',
      'zh-TW':
        '這裡的服務只在這台電腦上執行，其他裝置打不開。在這台電腦的另一個瀏覽器或桌面視窗登入同一個帳號，自選、繪圖、警示和設定都會跟過來。',
      en: 'Other devices cannot open it: the services run for this computer only. In another browser or the desktop window here, sign in to the same account, and watchlist, drawings, alerts and settings follow.',
      ja: 'サービスはこのパソコン専用のため、ほかの端末では開けません。このパソコンの別のブラウザーやデスクトップ版で同じアカウントにログインすると、ウォッチリスト、描画、アラート、設定が引き継がれます。',
      ko: '서비스는 이 컴퓨터에서만 실행되므로 다른 기기에서는 열 수 없습니다. 이 컴퓨터의 다른 브라우저나 데스크톱 창에서 같은 계정으로 로그인하면 관심종목, 드로잉, 알림, 설정이 따라옵니다.',
    },
  },
  {
    words:
      /\b(?:dark|light|night) mode\b|\bthemes?\b|主题|[深浅暗亮黑白]色?模式|夜间模式|背景.*[白黑深浅颜]色|(?:ダーク|ライト)モード|テーマ|(?:다크|라이트) ?모드|테마/i,
    told: {
      'zh-CN': '深色、浅色等主题在「设置 › 外观」里更换。',
      'zh-TW': '深色、淺色等主題在「設定 › 外觀」裡更換。',
      en: 'Choose a dark or a light theme under "Settings › Appearance".',
      ja: 'ダークやライトなどのテーマは「設定 › 外観」で変更できます。',
      ko: "다크, 라이트 등의 테마는 '설정 › 모양'에서 바꿀 수 있습니다.",
    },
  },
  {
    words:
      /(?:说|用|换成|切换到)(?:中文|英文|英语|日语|韩语|日文|韩文)|(?:speak|in) (?:chinese|english|japanese|korean)\b|(?:display|change the|switch the) language|日本語で|한국어로/i,
    told: {
      'zh-CN': '回答跟随页面的语言，在「设置 › 语言」里更换。',
      'zh-TW': '回答跟隨頁面的語言，在「設定 › 語言」裡更換。',
      en: 'Answers are in the language of the page. Change it under "Settings › Language".',
      ja: '回答はページの言語に従います。「設定 › 言語」で変更できます。',
      ko: "답변은 페이지의 언어를 따릅니다. '설정 › 언어'에서 바꿀 수 있습니다.",
    },
  },
]

/** What stands in every such question says nothing of what it is about. */
const ASKING: Texts = {
  'zh-CN':
    '教我|解释|讲讲|介绍|说明一下|怎么看|怎么用|怎么使用|如何使用|怎么操作|快捷键|怎么画|怎么添加|怎么加|怎么设置|怎么改|怎么换|怎么调|怎么导出|怎么导入|怎么连|怎么开|怎么关|怎么删|怎么同步|怎么登录|在哪设置|在哪里设置|在哪改|在哪里改|能做什么|什么意思|什么是',
  'zh-TW': '快速键|怎么新增|怎么设定|怎么汇出|怎么汇入|怎么登入|在哪设定|在哪里设定',
  en: 'describe|how do i|how can i|how to|where do i|where can i|shortcut|shortcuts|which key|which keys|what can you do|meaning of|what is a|what is an',
  ja: '説明して|解説して|使い方|操作方法|ショートカット|どうやって|何ができ',
  ko: '설명해줘|설명해 ?주세요|설명해|사용법|사용하나요|단축키|어떻게 하|무엇을 할 수',
}

/** These stand in so many such questions that a text which shares nothing else with one is about something else. */
const ANY_QUESTION = anyWordOf({
  'zh-CN':
    '形态|怎么|怎样|如何|什么|意思|在哪|哪里|哪儿|哪个|哪些|这里|这个|那个|图上|图里|图表|没有|可以|能不能|可不可以|能否|想要|我想|我要|我的|一下|改成|换成|变成|弄成|设成|调成|改为|设为|更改|修改|软件|界面|区别|键盘|干嘛|干什么|干啥|做什么|用来|作用|用处|有哪些|有什么|多少|为什么|是不是|有没有|地方|里面|请问|时候|[的了吗呢啊把给咋啥和跟是叫它]',
  'zh-TW': '萤幕|介面|程式|软体',
  en: "i|i'm|how|how's|do|does|did|the|what|what's|whats|a|an|is|are|was|can|can't|could|my|to|where|where's|chart|charts|in|on|mean|means|and|for|of|this|that|these|it|its|change|get|here|there|from|why|between|difference|see|make|at|or|use|using|used|you|your|me|work|works|up|which|one|two|with|by|own|have|has|tell|start|new|put|find|place|if|not|be|so|please|explain|show|set|turn|into|want|need|way|app|program|screen|thing|things|all|any|should|when|who|will|would|like|just|about|go|look|out|as|more|same|them|then|n|keyboard|pattern|patterns",
  ja: 'とは|パターン|意味|方法|画面|何|変更|変え|見方|見る|使い方|使え|違い|教え|知りた|出来(?!高)|チャート',
  ko: '패턴|무엇인가요|어떻게|방법|무슨|어디서|어디|있어|있나요|뭐야|뭐예요|뭔가요|뭔지|뭘|뭐가|뭐|보는|키보드|차트|바꾸는|바꿔|바꾸려면|뜻이에요|뜻이야|뜻|여기서|여기|하는|하려면|해요|해|돼요|돼|써요|써|차이|알려줘|알려주세요|법|수|내|이|가|을|를|은|는|에|의',
})

/** These verbs and common nouns don't tell what a question is about. */
const DONE_TO_ANYTHING = anyWordOf({
  en: 'add|delete|remove|save|record|take|share|switch|hide|write|sign|open|close|create|edit|move|send|choose|enter|connect|data|company|back|price|line|bar',
})

/** What Japanese writes in hiragana alone only joins words. */
const TELLING = /(?!\p{Script=Hiragana})[\p{L}\d]/u

/** "Explain the wedge" names what is to be explained, and "explain the pattern" doesn't. */
export function namesSomething(question: string): boolean {
  return TELLING.test(withoutWords(question, anyWordOf(ASKING), ANY_QUESTION))
}

export const helpTopic: Topic = {
  example: {
    'zh-CN': '这个工作区怎么用？',
    'zh-TW': '這個工作區怎麼用？',
    en: 'How do I use this workspace?',
    ja: 'このワークスペースの使い方は？',
    ko: '이 작업 공간은 어떻게 사용하나요?',
  },
  async answerMarket(answering) {
    const { language } = answering.reading
    const outside = OUTSIDE.find(({ words }) => words.test(answering.question))
    if (outside) return answering.say(outside.told)
    const isAboutAll = holdsAny(answering.question, ABOUT_ALL)
    const asked = answering.question.replaceAll(new RegExp(anyWordOf(ASKING), 'gi'), ' ').trim()
    // "快捷键有哪些" (which shortcuts are there) asks about the shortcuts themselves.
    const isBare = !TELLING.test(withoutWords(asked, ANY_QUESTION))
    const about = isBare ? withoutWords(answering.question, ANY_QUESTION).trim() : asked
    // "是什么" and "怎么用" name nothing.
    if (!isAboutAll && (!TELLING.test(about) || about.length === 1)) return answering.say(NOTHING)
    const question = isAboutAll ? undefined : cutText(about, 200)
    // Whoever asks about "BOLL" finds the Bollinger Bands.
    const named = question && withShownNames(question, language)
    let found = await findHelp(answering, question)
    if (found.length === 0 && named !== question) found = await findHelp(answering, named)
    // Of "双底形态", many other texts share the last word.
    const telling = withoutWords(about, ANY_QUESTION).trim()
    if (found.length === 0 && question && telling) found = await findHelp(answering, cutText(telling, 200))
    const [indicator] = indicatorsIn(answering.question)
    const lessons = found.map(({ title, text }) => `${title} ${text}`)
    const explained = indicator && explainIndicator(indicator.id, lessons, language)
    if (explained) return answering.write(explained)
    if (found.length === 0) {
      // "Why can't I find Tesla?"
      const isOfMissing = companiesMissing(answering.question, answering.reading.markets.catalogue).length > 0
      return answering.say(isOfMissing ? SIMULATED : NOTHING)
    }
    writeTexts(answering, found, isAboutAll ? FIRST_STEPS : FOUND)
  },
}

function writeTexts(answering: Answering, found: readonly HelpText[], heading: Texts) {
  const { language } = answering.reading
  const lines = found.slice(0, MAX_TOLD).map((text) => `- ${tell(text, language)}`)
  // Of several things that are explained, the first one has the heading.
  const lead = answering.text.includes(FOUND[language]) ? [] : [heading[language], '']
  answering.write([...lead, ...lines.filter((line) => !answering.text.includes(line))].join('\n'))
}

/** Returns false when the help says nothing about it. */
export async function tellLessons(answering: Answering, subject: string): Promise<boolean> {
  const found = await findHelp(answering, subject)
  if (found.length > 0) writeTexts(answering, found, FOUND)
  return found.length > 0
}

async function findHelp(answering: Answering, question: string | undefined): Promise<readonly HelpText[]> {
  const { found = [] } = (await answering.use('search_help', { question })) ?? {}
  return question ? aboutQuestion(found, question) : found
}

/** The texts that are about what is asked. */
function aboutQuestion(found: readonly HelpText[], question: string): readonly HelpText[] {
  const asked = withoutWords(question, ANY_QUESTION)
  const about = found.filter((text) => isAbout(text, asked))
  // "What does volume mean?" needs no lesson on a record volume. A term may have two names: "PER（PE）".
  const name = tellingWordsIn(asked).join()
  const named = about.filter(({ kind, title, asAsked }) => {
    return (
      kind === 'term' &&
      (asAsked?.title ?? title).split(/[、,（）()]/).some((one) => tellingWordsIn(one).join() === name)
    )
  })
  if (named.length > 0) return named
  // "Add a friend" has nothing but the verb in common with what can be added.
  const things = withoutWords(asked, DONE_TO_ANYTHING)
  if (TELLING.test(things) && !about.some((text) => isAbout(text, things))) return []
  const told = about.map(({ asAsked, title, text }) => `${asAsked?.title} ${title} ${text}`).join('\n')
  const figures = figuresNotTold(question, '')
  if (figures.length > 0 && figuresNotTold(question, told).length === figures.length) return []
  // Whoever asks about the KDJ needs no lesson on Williams %R, which also speaks of it.
  const titled = about.filter(({ asAsked, title }) => {
    const words = wordsIn(asAsked?.title ?? title)
    return tellingWordsIn(asked).some((word) => words.has(word))
  })
  return titled.length > 0 && indicatorsIn(question).length > 0 ? titled : about
}

/** Whether its title or first sentence says so, or it holds all of the words. */
function isAbout(shown: HelpText, asked: string): boolean {
  const words = tellingWordsIn(asked)
  const { kind, title, text } = shown.asAsked ?? shown
  // A figure is explained by means of others.
  const lead = wordsIn(kind === 'term' ? title : `${title} ${text.split(SENTENCE_END, 1)[0]!}`)
  const whole = wordsIn(`${title} ${text}`)
  return words.some((word) => lead.has(word)) || words.every((word) => whole.has(word))
}

function tellingWordsIn(text: string): string[] {
  return [...wordsIn(text)].filter((word) => TELLING.test(word))
}

function tell({ title, text, keys }: HelpText, language: Language): string {
  const isWide = language !== 'en' && language !== 'ko'
  const name = keys ? `**${title}** (${keys})` : `**${title}**`
  return `${name}${isWide ? '：' : ': '}${shorten(text)}`
}

/** Ends behind a sentence. */
function shorten(text: string): string {
  if (text.length <= MAX_TEXT_LENGTH) return text
  const ends = Array.from(text.matchAll(new RegExp(SENTENCE_END, 'g')), ({ index }) => index + 1)
  return text.slice(0, ends.findLast((end) => end <= MAX_TEXT_LENGTH) ?? ends[0])
}
