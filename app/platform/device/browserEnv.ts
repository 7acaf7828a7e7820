// Which browser the page runs in, as far as installing it there depends on that.
import { useEffect, useState } from 'react'

export interface BrowserEnv {
  kind: 'wechat' | 'qq' | 'uc' | 'safari' | 'chrome' | 'unknown'
  isWechat: boolean
  /** The web engine of some Android apps. */
  isX5: boolean
  isIOS: boolean
  isAndroid: boolean
  /** The page runs from the home screen. */
  isStandalone: boolean
}

export type PwaInstallVariant = 'wechat' | 'in-app' | 'ios-safari' | 'ios-other' | 'android'

interface Agent {
  userAgent: string
  maxTouchPoints: number
}

const OTHER_IOS_BROWSERS =
  /CriOS|FxiOS|EdgiOS|OPiOS|(?:OPT|GSA)\/|YaBrowser|DuckDuckGo|MicroMessenger|QQBrowser|\bQQ\/|UCBrowser|Quark|baiduboxapp|baidubrowser|aweme|Douyin|musical_ly|Weibo|AlipayClient|DingTalk|Lark|Feishu|Toutiao|NewsArticle|xhsdiscover|XiaoHongShu|Kuaishou|KSBrowser|BiliApp|bilibili|Zhihu|FBAN|FBAV|Instagram|Snapchat|Twitter|\bLine\//i
const IN_APP_BROWSERS =
  /\bQQ\/|aweme|Douyin|Weibo|AlipayClient|DingTalk|Lark|Feishu|NewsArticle|xhsdiscover|XiaoHongShu|Kuaishou|BiliApp|Zhihu/i

/** The first match names the brand. */
const ANDROID_BRANDS = {
  huawei: /HuaweiBrowser/i,
  xiaomi: /MiuiBrowser/i,
  vivo: /VivoBrowser/i,
  oppo: /HeyTapBrowser|OppoBrowser/i,
  uc: /UCBrowser|UCWEB/i,
  quark: /Quark/i,
  qq: /MQQBrowser/i,
  baidu: /baidubrowser|baiduboxapp/i,
  '360': /QihooBrowser|360browser|\b360 Aphone/i,
  sogou: /SogouMobileBrowser/i,
}

/** The first Safari whose share button stands at the lower right. */
const NEW_SHARE_VERSION = 26

/** The attributes stay as long as any component asks for them. */
let userCount = 0

export function detectBrowserEnv({ userAgent, maxTouchPoints } = agentOfPage()): BrowserEnv {
  const has = (text: string) => userAgent.toLowerCase().includes(text)
  const isIOS = isAppleHandheld({ userAgent, maxTouchPoints })
  const isWechat = has('micromessenger')
  const isX5 = has('tbs/')
  const kinds = {
    wechat: isWechat,
    qq: has('qqbrowser'),
    uc: has('ucbrowser'),
    safari: isIOS && !isWechat && !/crios|fxios|edgios/i.test(userAgent),
    chrome: has('chrome/') && !isX5,
  }
  const kind = (Object.keys(kinds) as (keyof typeof kinds)[]).find((name) => kinds[name]) ?? 'unknown'
  return { kind, isWechat, isX5, isIOS, isAndroid: has('android'), isStandalone: isStandalone() }
}

/** Also marks the root for styles and gestures. */
export function useBrowserEnv(): BrowserEnv {
  const [env] = useState(() => detectBrowserEnv())
  useEffect(() => {
    const { dataset } = document.documentElement
    userCount++
    dataset['browser'] = env.kind
    if (env.isIOS || env.isAndroid) dataset['os'] = env.isIOS ? 'ios' : 'android'
    if (env.isStandalone) dataset['standalone'] = 'true'
    return () => {
      if (--userCount === 0) for (const name of ['browser', 'os', 'standalone']) delete dataset[name]
    }
  }, [env])
  return env
}

/** True for the browser itself only: others on iOS, and pages inside apps, can't add to the home screen. */
export function isIosSafari({ userAgent, maxTouchPoints }: Agent): boolean {
  return (
    isAppleHandheld({ userAgent, maxTouchPoints }) &&
    /Version\/\d/.test(userAgent) &&
    userAgent.includes('Safari/') &&
    !OTHER_IOS_BROWSERS.test(userAgent)
  )
}

/** Which way to install the page this browser has. */
export function pwaInstallVariant({
  isIOS,
  isWechat,
  ...agent
}: Pick<BrowserEnv, 'isIOS' | 'isWechat'> & Agent): PwaInstallVariant {
  if (isWechat) return 'wechat'
  if (IN_APP_BROWSERS.test(agent.userAgent)) return 'in-app'
  if (!isIOS) return 'android'
  return isIosSafari(agent) ? 'ios-safari' : 'ios-other'
}

export function androidBrandOf(userAgent: string): keyof typeof ANDROID_BRANDS | undefined {
  return (Object.keys(ANDROID_BRANDS) as (keyof typeof ANDROID_BRANDS)[]).find((brand) =>
    ANDROID_BRANDS[brand].test(userAgent),
  )
}

/** Where Safari has its share button. */
export function shareButtonPlaceOf({
  userAgent,
  maxTouchPoints,
}: Agent): 'top-right' | 'bottom-right' | 'bottom-center' {
  if (/iPad/.test(userAgent) || (/Macintosh/.test(userAgent) && maxTouchPoints > 1)) return 'top-right'
  return Number(/Version\/(\d+)/.exec(userAgent)?.[1]) >= NEW_SHARE_VERSION ? 'bottom-right' : 'bottom-center'
}

export function agentOfPage(): Agent {
  const { userAgent, maxTouchPoints } = navigator
  return { userAgent, maxTouchPoints }
}

/** An iPad may ask for the desktop's pages, and then calls itself a Macintosh. */
function isAppleHandheld({ userAgent, maxTouchPoints }: Agent): boolean {
  return /iPhone|iPad|iPod/i.test(userAgent) || (/Macintosh/i.test(userAgent) && maxTouchPoints > 1)
}

function isStandalone(): boolean {
  try {
    return (
      matchMedia('(display-mode: standalone)').matches || ('standalone' in navigator && navigator.standalone === true)
    )
  } catch {
    return false
  }
}
