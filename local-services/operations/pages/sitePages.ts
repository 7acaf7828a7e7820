/*
 * Holds short texts in five languages and hands them out as one table, keyed by path. Most of them
 * are constants; the one on AI processing is chosen on each call, by whether a machine was named,
 * and that name is then written into its paragraphs. `addPages` walks the table, serves each path
 * with and without a slash at its end, and picks the language for each request. The constant texts
 * are shared between the tables of all calls, so whoever receives a table must not change them.
 */
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { LEGAL_PATHS } from '#packages/core/wire/operationsRoutes.ts'

/**
 * One text in one language. The strings are plain text: `renderSitePage` escapes them, so a tag
 * written here would appear as characters on the page.
 */
export interface SitePage {
  /**
   * Shown twice, as the heading and as the title of the document, where the product's name follows
   * it. A title that names the product itself would repeat it there.
   */
  title: string
  /**
   * Each entry becomes one paragraph, in this order. A line break within an entry would show as a
   * mere space. The placeholder `{machine}` works only in texts that go through `naming`; anywhere
   * else the reader would see it with its braces.
   */
  paragraphs: string[]
}

/**
 * Two keys of `LASTING_PAGES` share this object, so one edit changes both. Since `addPages` drops
 * a slash at the end and registers both forms, four paths lead here: `/affiliate`, `/affiliate/`,
 * `/affiliates` and `/affiliates/`.
 */
const AFFILIATE_PAGE: Texts<SitePage> = {
  'zh-CN': {
    title: '推广计划',
    paragraphs: ['这份 Kestrune 在你的电脑上免费运行，因此没有推广计划：不发放邀请码，也不支付佣金。'],
  },
  'zh-TW': {
    title: '推廣計畫',
    paragraphs: ['這份 Kestrune 在你的電腦上免費執行，因此沒有推廣計畫：不發放邀請碼，也不支付佣金。'],
  },
  en: {
    title: 'Affiliate program',
    paragraphs: [
      'This installation of Kestrune runs on your computer at no cost, so it has no affiliate program. It gives out no invite codes and pays no commission.',
    ],
  },
  ja: {
    title: '紹介プログラム',
    paragraphs: [
      'このKestruneはお使いのコンピューター上で無料で動作するため、紹介プログラムはありません。招待コードの発行や報酬の支払いは行われません。',
    ],
  },
  ko: {
    title: '제휴 프로그램',
    paragraphs: [
      '이 Kestrune은 이 컴퓨터에서 무료로 실행되므로 제휴 프로그램이 없습니다. 초대 코드를 발급하거나 수수료를 지급하지 않습니다.',
    ],
  },
}

/**
 * Each language names the command `npm start` and promises that an open page offers the update. If
 * the way to start or to update changes, all five texts have to follow, as nothing ties them to
 * the code that they describe.
 */
const DOWNLOAD_PAGE: Texts<SitePage> = {
  'zh-CN': {
    title: '下载',
    paragraphs: [
      '这里没有可下载的安装包。要使用新版本，请更新项目文件夹并重新运行 npm start；已打开的页面会提示你更新。',
    ],
  },
  'zh-TW': {
    title: '下載',
    paragraphs: [
      '這裡沒有可下載的安裝檔。要使用新版本，請更新專案資料夾並重新執行 npm start；已開啟的頁面會提示你更新。',
    ],
  },
  en: {
    title: 'Download',
    paragraphs: [
      'There is nothing to download here. For a newer version, update the project folder and run npm start again. An open page then offers the update.',
    ],
  },
  ja: {
    title: 'ダウンロード',
    paragraphs: [
      'ダウンロードできるファイルはありません。新しいバージョンを使うには、プロジェクトフォルダーを更新してnpm startを再実行してください。開いているページに更新の案内が表示されます。',
    ],
  },
  ko: {
    title: '다운로드',
    paragraphs: [
      '다운로드할 파일이 없습니다. 새 버전을 쓰려면 프로젝트 폴더를 업데이트하고 npm start를 다시 실행하세요. 열려 있는 페이지에 업데이트 안내가 표시됩니다.',
    ],
  },
}

/** Those that say the same on every installation. */
const LASTING_PAGES: Record<string, Texts<SitePage>> = {
  '/affiliate/': AFFILIATE_PAGE,
  '/affiliates': AFFILIATE_PAGE,
  '/download/': DOWNLOAD_PAGE,
  [LEGAL_PATHS.terms]: {
    'zh-CN': {
      title: '用户协议',
      paragraphs: [
        '这份 Kestrune 完全运行在你的电脑上。你创建的账号只存在于本机，使用不收取费用。',
        '所有行情都是模拟数据。Kestrune 不连接交易所或券商，也不会下单。',
        '软件按现状提供，不作任何保证。没有人替你备份数据；如需保留，请先停止服务，再复制整个数据文件夹。',
      ],
    },
    'zh-TW': {
      title: '使用者協議',
      paragraphs: [
        '這份 Kestrune 完全在你的電腦上執行。你建立的帳號只存在於本機，使用不收取費用。',
        '所有行情都是模擬資料。Kestrune 不連接交易所或券商，也不會下單。',
        '軟體依現狀提供，不作任何保證。沒有人替你備份資料；如需保留，請先停止服務，再複製整個資料夾。',
      ],
    },
    en: {
      title: 'Terms of service',
      paragraphs: [
        'This installation of Kestrune runs entirely on your computer. An account that you create exists only here, and using it costs nothing.',
        'All markets are simulated. Kestrune connects to no exchange or broker, and places no orders.',
        'The software is provided as it is, without warranty. Nobody backs up your data for you. To keep a copy, stop the services first, and then copy the whole data folder.',
      ],
    },
    ja: {
      title: '利用規約',
      paragraphs: [
        'このKestruneは、すべてお使いのコンピューター上で動作します。作成したアカウントはこの端末にのみ存在し、利用料はかかりません。',
        '相場はすべてシミュレーションです。Kestruneは取引所や証券会社に接続せず、注文も出しません。',
        '本ソフトウェアは現状のまま提供され、保証はありません。データは自動ではバックアップされません。コピーを残すには、先にサービスを停止してから、データフォルダー全体をコピーしてください。',
      ],
    },
    ko: {
      title: '이용약관',
      paragraphs: [
        '이 Kestrune은 전부 이 컴퓨터에서 실행됩니다. 만든 계정은 이 기기에만 존재하며 이용료는 없습니다.',
        '모든 시세는 시뮬레이션입니다. Kestrune은 거래소나 증권사에 연결하지 않으며 주문도 내지 않습니다.',
        '소프트웨어는 보증 없이 있는 그대로 제공됩니다. 데이터는 자동으로 백업되지 않습니다. 사본을 남기려면 먼저 서비스를 중지한 다음 데이터 폴더 전체를 복사하세요.',
      ],
    },
  },
  [LEGAL_PATHS.privacy]: {
    'zh-CN': {
      title: '隐私政策',
      paragraphs: [
        '你的账号、手机号或邮箱、工作区和上传的图片都保存在本机的浏览器和数据文件夹中。除非你自己设置了发送目标（如 Webhook），它们不会离开这台电脑。',
        '密码只以哈希形式保存。验证码显示在运行服务的终端上，不会发送短信或邮件。一个 Cookie 用于保持登录。',
        '使用统计收到后即丢弃。最近 500 条错误报告保存在本机。删除数据文件夹并清除浏览器中的网站数据，即可删除全部内容。',
      ],
    },
    'zh-TW': {
      title: '隱私權政策',
      paragraphs: [
        '你的帳號、手機號碼或電子郵件、工作區和上傳的圖片都儲存在本機的瀏覽器和資料夾中。除非你自行設定了傳送目標（如 Webhook），它們不會離開這台電腦。',
        '密碼只以雜湊形式儲存。驗證碼顯示在執行服務的終端機上，不會傳送簡訊或郵件。一個 Cookie 用於保持登入。',
        '使用統計收到後即捨棄。最近 500 筆錯誤報告儲存在本機。刪除資料夾並清除瀏覽器中的網站資料，即可刪除全部內容。',
      ],
    },
    en: {
      title: 'Privacy policy',
      paragraphs: [
        'Your account, your phone number or email address, your workspace and your uploaded images are kept in your browser and in the data folder on this computer. They stay here unless you set up a destination yourself, such as a webhook.',
        'Passwords are stored only as hashes. Verification codes appear in the terminal that runs the service; no text message or email is sent. One cookie keeps you signed in.',
        'Usage statistics are discarded on arrival. The newest 500 error reports are kept on this computer. To erase everything, delete the data folder and clear the site data in your browser.',
      ],
    },
    ja: {
      title: 'プライバシーポリシー',
      paragraphs: [
        'アカウント、電話番号またはメールアドレス、ワークスペース、アップロードした画像は、この端末のブラウザーとデータフォルダーに保存されます。Webhookなどの送信先を設定しない限り、外部には送信されません。',
        'パスワードはハッシュとしてのみ保存されます。認証コードはサービスを実行しているターミナルに表示され、SMSやメールは送信されません。ログイン状態の保持にCookieを1つ使用します。',
        '利用統計は受信後すぐに破棄されます。エラーレポートは最新の500件がこの端末に保存されます。すべてを消去するには、データフォルダーを削除し、ブラウザーのサイトデータを消去してください。',
      ],
    },
    ko: {
      title: '개인정보 처리방침',
      paragraphs: [
        '계정, 휴대전화 번호 또는 이메일 주소, 작업 공간, 업로드한 이미지는 이 컴퓨터의 브라우저와 데이터 폴더에 저장됩니다. 웹훅 같은 전송 대상을 직접 설정하지 않는 한 외부로 나가지 않습니다.',
        '비밀번호는 해시로만 저장됩니다. 인증번호는 서비스를 실행 중인 터미널에 표시되며 문자나 이메일은 발송되지 않습니다. 로그인 유지에 쿠키 1개를 사용합니다.',
        '사용 통계는 받는 즉시 폐기됩니다. 최근 오류 보고 500건은 이 기기에 보관됩니다. 모두 지우려면 데이터 폴더를 삭제하고 브라우저의 사이트 데이터를 지우세요.',
      ],
    },
  },
  [LEGAL_PATHS.disclaimer]: {
    'zh-CN': {
      title: '风险揭示',
      paragraphs: [
        '这里的价格、成交量和财务数据都是模拟生成的，即使标的名称真实存在，也不代表真实行情。请勿据此交易。',
        '指标、分析、脚本和回测结果只是对这些数据的计算，不构成投资建议。回测表现不代表未来收益。',
        '真实交易可能造成亏损；使用杠杆时，亏损可能超过本金。',
      ],
    },
    'zh-TW': {
      title: '風險揭露',
      paragraphs: [
        '這裡的價格、成交量和財務資料都是模擬產生的，即使標的名稱真實存在，也不代表真實行情。請勿據此交易。',
        '指標、分析、腳本和回測結果只是對這些資料的計算，不構成投資建議。回測表現不代表未來報酬。',
        '真實交易可能造成虧損；使用槓桿時，虧損可能超過本金。',
      ],
    },
    en: {
      title: 'Risk disclaimer',
      paragraphs: [
        'Every price, volume and company figure here is simulated, even where the instrument has a real name. Do not trade on them.',
        'Indicators, analyses, scripts and backtests are calculations on this data, not investment advice. A backtest says nothing certain about future returns.',
        'Real trading can lose money, and with leverage more than you put in.',
      ],
    },
    ja: {
      title: 'リスク説明',
      paragraphs: [
        '価格、出来高、財務データは、実在する銘柄名であってもすべてシミュレーションです。これらをもとに取引しないでください。',
        'インジケーター、分析、スクリプト、バックテストはこのデータに対する計算であり、投資助言ではありません。バックテストの結果は将来の収益を保証しません。',
        '実際の取引では損失が生じることがあり、レバレッジを使うと元本を超える場合があります。',
      ],
    },
    ko: {
      title: '위험 고지',
      paragraphs: [
        '가격, 거래량, 재무 데이터는 실제 종목명이라도 모두 시뮬레이션입니다. 이를 근거로 거래하지 마세요.',
        '지표, 분석, 스크립트, 백테스트는 이 데이터에 대한 계산이며 투자 조언이 아닙니다. 백테스트 결과는 미래 수익을 보장하지 않습니다.',
        '실제 거래에서는 손실이 날 수 있으며 레버리지를 쓰면 원금을 초과할 수 있습니다.',
      ],
    },
  },
}

/** What leaves this computer when its language model runs on another one. Raise `TEXT_VERSION` of `ModelConsent.ts` with it. */
const MODEL_ELSEWHERE: Texts<SitePage> = {
  'zh-CN': {
    title: 'AI 数据处理说明',
    paragraphs: [
      'Agent 的语言模型运行在另一台机器上：{machine}。这台机器由安装 Kestrune 的人设置。',
      '每次提问时，你的问题、对话内容、问题所针对的图表，以及 Agent 为回答而读取的内容会发送到那里。读取的内容可能包括你的自选股、预警、脚本和绘图。',
      '密码和登录凭证不会发送。那台机器如何保存和使用收到的内容，由它的运营者决定。',
      '你也可以改用内置规则，这时提问不会离开这台电脑。',
    ],
  },
  'zh-TW': {
    title: 'AI 資料處理說明',
    paragraphs: [
      'Agent 的語言模型在另一台機器上執行：{machine}。這台機器由安裝 Kestrune 的人設定。',
      '每次提問時，你的問題、對話內容、問題所針對的圖表，以及 Agent 為回答而讀取的內容會傳送到那裡。讀取的內容可能包括你的自選股、警示、腳本和繪圖。',
      '密碼和登入憑證不會傳送。那台機器如何儲存和使用收到的內容，由它的營運者決定。',
      '你也可以改用內建規則，這時提問不會離開這台電腦。',
    ],
  },
  en: {
    title: 'AI data processing',
    paragraphs: [
      'The language model of the agent runs on another machine: {machine}. Whoever installed Kestrune here has chosen it.',
      'Each question sends there what you ask, the conversation, the chart that it is about, and whatever the agent reads for its answer. That can include your watchlist, alerts, scripts and drawings.',
      'Passwords and sign-in tokens are not sent. What that machine keeps, and what it does with it, is up to whoever runs it.',
      'With the built-in rules instead, your questions stay on this computer.',
    ],
  },
  ja: {
    title: 'AIデータ処理について',
    paragraphs: [
      'エージェントの言語モデルは、別のマシン（{machine}）で動作します。これはKestruneをインストールした人が設定したものです。',
      '質問のたびに、質問文、会話の内容、対象のチャート、回答のためにエージェントが読み取った内容がそこへ送信されます。ウォッチリスト、アラート、スクリプト、描画が含まれることがあります。',
      'パスワードやログイン情報は送信されません。受信した内容の保存と利用は、そのマシンの運営者が決めます。',
      '内蔵ルールに切り替えると、質問がこのコンピューターの外に出ることはありません。',
    ],
  },
  ko: {
    title: 'AI 데이터 처리 안내',
    paragraphs: [
      '에이전트의 언어 모델은 다른 컴퓨터({machine})에서 실행됩니다. Kestrune을 설치한 사람이 설정한 것입니다.',
      '질문할 때마다 질문 내용, 대화, 대상 차트, 그리고 답변을 위해 에이전트가 읽은 내용이 그곳으로 전송됩니다. 관심종목, 시세 알림, 스크립트, 드로잉이 포함될 수 있습니다.',
      '비밀번호와 로그인 정보는 전송되지 않습니다. 받은 내용의 보관과 사용은 그 컴퓨터의 운영자가 결정합니다.',
      '내장 규칙으로 바꾸면 질문이 이 컴퓨터 밖으로 나가지 않습니다.',
    ],
  },
}

/**
 * Has the same titles as `MODEL_ELSEWHERE` but no placeholder, and so is served without a pass
 * through `naming`. Its promise that nothing goes to another machine is only as true as the
 * argument of `sitePages`: a caller that leaves out a machine which does run the model makes this
 * page false.
 */
const NO_MODEL_ELSEWHERE: Texts<SitePage> = {
  'zh-CN': { title: 'AI 数据处理说明', paragraphs: ['Agent 在这台电脑上回答提问，不会把内容发送到其他机器。'] },
  'zh-TW': { title: 'AI 資料處理說明', paragraphs: ['Agent 在這台電腦上回答提問，不會把內容傳送到其他機器。'] },
  en: {
    title: 'AI data processing',
    paragraphs: ['The agent answers on this computer, and sends nothing to another machine.'],
  },
  ja: {
    title: 'AIデータ処理について',
    paragraphs: ['エージェントはこのコンピューター上で回答し、ほかのマシンには何も送信しません。'],
  },
  ko: {
    title: 'AI 데이터 처리 안내',
    paragraphs: ['에이전트는 이 컴퓨터에서 답변하며 다른 컴퓨터로 아무것도 보내지 않습니다.'],
  },
}

/**
 * The pages of the web site that the product links to, by path. They must stay true of this service. When a legal text
 * changes in substance, raise its version in `LEGAL_CONSENT_VERSIONS`. `modelMachine` is another machine that runs the
 * agent's language model.
 */
export function sitePages(modelMachine: string | undefined): Record<string, Texts<SitePage>> {
  // An empty name counts as no machine, as `undefined` does; otherwise the text would announce
  // another machine and then name none. The choice is made when the table is built, not when a
  // page is requested. The routes of `addPages` hold on to the texts they were given, so a
  // different machine shows up only after a new table has been registered.
  const aiProcessing = modelMachine ? naming(modelMachine, MODEL_ELSEWHERE) : NO_MODEL_ELSEWHERE
  // The spread makes a new outer object, so `LASTING_PAGES` never receives this entry, and two
  // calls with different machines don't disturb each other. Standing last, the entry would also
  // win over a constant text under the same path.
  return { ...LASTING_PAGES, [LEGAL_PATHS.aiProcessing]: aiProcessing }
}

/**
 * Builds new pages instead of filling the given ones. `MODEL_ELSEWHERE` has to keep its
 * placeholders, or the machine of the first call would stay in the text for each later one.
 */
function naming(machine: string, texts: Texts<SitePage>): Texts<SitePage> {
  // Only the paragraphs are filled, so a placeholder in a title would stay as it is. Each page is
  // put together from just these two fields; a field added to `SitePage` must be copied here too,
  // or it is lost on this page alone. The declared pair matters as well: without it, TypeScript
  // would infer an array of mixed items, and `Object.fromEntries` would give `any`.
  const pages = Object.entries(texts).map(([language, { title, paragraphs }]): [string, SitePage] => [
    language,
    { title, paragraphs: paragraphs.map((paragraph) => fillText(paragraph, { machine })) },
  ])
  // `Object.entries` widens the keys to `string`, so the cast brings the languages back. It holds
  // because the step above yields one pair for each entry and keeps its key. Were a language
  // filtered out there, the compiler would stay silent, and `renderSitePage` would throw on
  // `undefined` for readers of that language.
  return Object.fromEntries(pages) as Record<Language, SitePage>
}
