// The pages of the test identities, which stand in for WeChat's own. They have none of its marks or colours, so that
// nobody takes them for the real thing.
import type { Context, Hono } from 'hono'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { readerLanguageOf, renderSitePage } from '#local-services/operations/pages/renderSitePage.ts'
import { WECHAT_PATHS } from '#packages/core/wire/identities.ts'
import { TEST_SIGN_IN_PATH, type TestWechat, type WechatIdentity } from './TestWechat.ts'

export const FOLLOW_PATH = `${TEST_SIGN_IN_PATH}follow`
const MESSAGES_PATH = `${TEST_SIGN_IN_PATH}messages`

/**
 * The texts of all test pages in one language. The message page fills {name} in the followed text,
 * so each translation has to keep that placeholder.
 */
interface TestTexts {
  title: string
  choose: string
  newIdentity: string
  follow: string
  followed: string
  noMessages: string
  expired: string
}

const TEXTS: Texts<TestTexts> = {
  'zh-CN': {
    title: '测试登录，这不是微信。',
    choose: '请选择以谁的身份继续。',
    newIdentity: '新的测试身份',
    follow: '请选择由谁关注公众号。',
    followed: '{name} 已关注公众号。发给 TA 的消息会显示在这里。',
    noMessages: '还没有消息。',
    expired: '此二维码已过期。请在工作区中重新打开。',
  },
  'zh-TW': {
    title: '測試登入，這不是微信。',
    choose: '請選擇以誰的身分繼續。',
    newIdentity: '新的測試身分',
    follow: '請選擇由誰關注公眾號。',
    followed: '{name} 已關注公眾號。傳給 TA 的訊息會顯示在這裡。',
    noMessages: '還沒有訊息。',
    expired: '此 QR 碼已過期。請在工作區中重新開啟。',
  },
  en: {
    title: 'Test sign-in. This is not WeChat.',
    choose: 'Choose who you are.',
    newIdentity: 'A new test identity',
    follow: 'Choose who follows the official account.',
    followed: '{name} follows the official account. Messages to them appear here.',
    noMessages: 'No messages yet.',
    expired: 'This QR code has expired. Open it again in the workspace.',
  },
  ja: {
    title: 'テスト用のログインです。WeChatではありません。',
    choose: '誰として続けるかを選んでください。',
    newIdentity: '新しいテスト用ID',
    follow: '公式アカウントをフォローする人を選んでください。',
    followed: '{name}は公式アカウントをフォローしています。届いたメッセージはここに表示されます。',
    noMessages: 'まだメッセージはありません。',
    expired: 'このQRコードは期限切れです。ワークスペースで開き直してください。',
  },
  ko: {
    title: '테스트 로그인입니다. WeChat이 아닙니다.',
    choose: '누구로 계속할지 선택하세요.',
    newIdentity: '새 테스트 신원',
    follow: '공식 계정을 팔로우할 사람을 선택하세요.',
    followed: '{name}이(가) 공식 계정을 팔로우합니다. 받은 메시지가 여기에 표시됩니다.',
    noMessages: '아직 메시지가 없습니다.',
    expired: 'QR 코드가 만료되었습니다. 작업 공간에서 다시 여세요.',
  },
}

/** Adds nothing unless the setting asks for test identities. */
export function addTestPages(app: Hono, { secrets, wechat }: Operations): void {
  // Past this line wechat is known to exist, which the handlers below rely on.
  if (!wechat) return
  app.get(TEST_SIGN_IN_PATH, (context) => {
    // An absent value becomes an empty text, so the links and the redirect carry it on as an empty
    // parameter.
    const { state = '', flow = '' } = context.req.query()
    const language = readerLanguageOf(context)
    const chosen = context.req.query('identity')
    // The first visit names no identity and gets the list. Its links lead back to this same path
    // with an identity added, and that second request goes on to the redirect.
    if (chosen === undefined) return offer(context, wechat, language, TEXTS[language].choose, { state, flow })
    // takeRound in wechatRoutes.ts later reads this code, together with the state passed on here
    // unchanged, from the query under the same two names.
    const code = wechat.issueCode(wechat.choose(chosen))
    // Any flow other than 'official', an absent one included, ends at the ordinary callback.
    const path = flow === 'official' ? WECHAT_PATHS.officialCallback : WECHAT_PATHS.callback
    return context.redirect(`${path}?${new URLSearchParams({ code, state })}`)
  })
  app.get(FOLLOW_PATH, (context) => {
    const language = readerLanguageOf(context)
    const texts = TEXTS[language]
    const { scene = '', identity: chosen } = context.req.query()
    // Only looks the scene up, since the page is asked for twice: once to show the list and once
    // with the choice. Taking the token here would make the second request find it expired.
    if (!secrets.findTokenOwner('wechatScene', scene)) return show(context, language, [texts.expired])
    if (chosen === undefined) return offer(context, wechat, language, texts.follow, { scene })
    const identity = wechat.choose(chosen)
    // The scene is used up only now. The token was found a few lines above and nothing is awaited
    // in between, which is what the two non-null assertions rest on. Its owner is the user who
    // opened the QR code.
    wechat.follow(secrets.takeToken('wechatScene', scene)!.owner!, identity)
    // The redirect moves the browser off an address whose scene is spent, so reloading shows the
    // messages and not the notice of expiry.
    return context.redirect(`${MESSAGES_PATH}?${new URLSearchParams({ identity: identity.subject })}`)
  })
  app.get(MESSAGES_PATH, (context) => {
    const language = readerLanguageOf(context)
    const texts = TEXTS[language]
    // An absent or unknown subject leads to the list instead of an error. There is no other query
    // to keep, hence the empty record.
    const identity = wechat.identities().find(({ subject }) => subject === context.req.query('identity'))
    if (!identity) return offer(context, wechat, language, texts.choose, {})
    const messages = wechat.messagesOf(identity).map(({ text }) => text)
    const followed = fillText(texts.followed, { name: identity.name })
    // The page always has at least two paragraphs: who follows, then either the messages or the
    // note that there are none.
    return show(context, language, [followed, ...(messages.length > 0 ? messages : [texts.noMessages])])
  })
}

/** Lists the identities as links that keep the request's own query. */
function offer(context: Context, wechat: TestWechat, language: Language, text: string, query: Record<string, string>) {
  // Its subject 'new' comes back as the identity in the query and goes to wechat.choose like the
  // subject of an existing one.
  const newcomer: WechatIdentity = { subject: 'new', name: TEXTS[language].newIdentity }
  // Each address starts with a question mark, so it stays on the page that shows it, and one
  // function serves all three pages. With scene 'a', the newcomer's link is
  // "?scene=a&identity=new".
  const links = [...wechat.identities(), newcomer].map(({ subject, name }) => ({
    text: name,
    address: `?${new URLSearchParams({ ...query, identity: subject })}`,
  }))
  return show(context, language, [text], links)
}

/**
 * Every test page goes through here, so each carries the title that says it isn't WeChat.
 */
function show(context: Context, language: Language, paragraphs: string[], links?: { text: string; address: string }[]) {
  return context.html(renderSitePage({ title: TEXTS[language].title, paragraphs, links }, language))
}
