/*
 * Puts the main process together: it creates the parts of the host, connects them, starts the
 * shell and the services, and opens the main window. The shell and the services start in the
 * background while storage, login, live data and the first handlers are set up, and the window
 * opens once both are ready. The remaining handlers, the updater and the tray follow after it.
 * Many parts know each other only through functions that look up a later constant, so the order of
 * the declarations matters. A quit stops some of the parts, and a refused quit starts them again.
 */
import { DESKTOP_EDITION } from '#packages/core/desktop/desktopEdition.ts'
import { SERVICE_ORIGINS_META, writeServiceOrigins } from '#packages/core/desktop/serviceOrigins.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { createFallbackIconBitmap } from '#src/main/appIcon.ts'
import { GPU_HEALTHY_RESET_MS, GpuAcceleration } from '#src/main/GpuAcceleration.ts'
import { ChartWindows } from '#src/main/chart-windows/ChartWindows.ts'
import { registerApplicationHandlers } from '#src/main/ipc/applicationHandlers.ts'
import { registerChartWindowHandlers } from '#src/main/ipc/chartWindowHandlers.ts'
import { registerGpuHandlers } from '#src/main/ipc/gpuHandlers.ts'
import { IpcGate } from '#src/main/ipc/IpcGate.ts'
import { registerNotificationHandlers } from '#src/main/ipc/notificationHandlers.ts'
import { registerRealtimeHandlers } from '#src/main/ipc/realtimeHandlers.ts'
import { registerStoreHandlers } from '#src/main/ipc/storeHandlers.ts'
import { registerWechatHandler } from '#src/main/ipc/wechatHandler.ts'
import { registerWindowControlHandlers } from '#src/main/ipc/windowControlHandlers.ts'
import { registerWindowHandlers } from '#src/main/ipc/windowHandlers.ts'
import { MainLocale } from '#src/main/language/MainLocale.ts'
import {
  PERSISTED_FOLLOW_SYSTEM_KEY,
  PERSISTED_LOCALE_KEY,
  resolveRuntimeLang,
} from '#src/main/language/runtimeLang.ts'
import { registerDataKlineHandlers } from '#src/main/live/DataKlineProxy.ts'
import { createLiveRelay } from '#src/main/live/createLiveRelay.ts'
import { TokenRenewal } from '#src/main/live/TokenRenewal.ts'
import { createMainLogger } from '#src/main/logger.ts'
import { MainCrashReporter } from '#src/main/MainCrashReporter.ts'
import { createOperationsAuth } from '#src/main/operationsAuth.ts'
import { LentTokens } from '#src/main/pages/LentTokens.ts'
import { NavigationSecurity } from '#src/main/pages/NavigationSecurity.ts'
import { SecureStorage } from '#src/main/settings/SecureStorage.ts'
import { purgeSensitiveRawKey, SecureStoreWrapper } from '#src/main/settings/SecureStoreWrapper.ts'
import { initStorage } from '#src/main/settings/SettingsStore.ts'
import type { Shell } from '#src/main/shell/Shell.ts'
import { TrayManager } from '#src/main/TrayManager.ts'
import type { AppUpdater } from '#src/main/updates/AppUpdater.ts'
import { initAutoUpdater } from '#src/main/updates/initAutoUpdater.ts'
import { DeepLinks } from '#src/main/wechat/DeepLinks.ts'
import { WechatLoginWindow } from '#src/main/wechat/WechatLoginWindow.ts'
import { MainWindow } from '#src/main/window/MainWindow.ts'
import { buildApplicationMenuTemplate } from './applicationMenu.ts'
import { resolveDataMarketUrl, resolveOperationsBaseUrl, resolveUpdateFeedUrl } from './serviceOrigins.ts'

/**
 * With this argument the program starts its shell and ends with exit code 0, which shows that the
 * packaged files can run.
 */
const SMOKE_TEST_ARGUMENT = '--kestrune-packaged-smoke-test'
const FAILURE_REPORT_TIMEOUT_MS = 5000
/** Keys of earlier versions, which held secrets in the clear. */
const RETIRED_KEYS = ['tushareToken', 'llmApiKey']

const log = createMainLogger('App')

/**
 * Environment and arguments default to those of the process; tests hand in their own.
 */
interface HostOptions {
  shell: Shell
  isDevelopment: boolean
  /** Resolves when the services can answer the window's page. */
  startServices: () => Promise<unknown>
  environment?: Record<string, string | undefined>
  argv?: string[]
}

/** What a quit stops. It starts again when a page wants to stay. */
interface Stoppable {
  /**
   * Nobody waits for what these return, so work that takes longer goes on by itself. Both can be
   * called several times in one run, as each refused quit stops and starts again.
   */
  start: () => unknown
  stop: () => unknown
}

/**
 * Brings the host up, in an order that shows the window as early as possible: before the window comes only what its page
 * asks for at once. A second start hands its arguments to the first and ends. Resolves when everything runs.
 */
export async function startHost(options: HostOptions): Promise<void> {
  const { shell, isDevelopment, environment = process.env, argv = process.argv } = options
  const startedMs = Date.now()
  const logStartupStep = (step: string) => log.info(`[StartupTiming] ${step}: ${Date.now() - startedMs}ms`)
  const { edition } = DESKTOP_EDITION
  const { userDataDir } = shell
  // Kept as a whole, because the address for the price bars is resolved from it again later.
  const run = { environment, packaged: shell.packaged, isDevelopment }
  const origins = { operations: resolveOperationsBaseUrl(run), data: resolveDataMarketUrl(run) }
  // Needed before the shell starts, which has to be told whether to use the graphics processor.
  const gpu = new GpuAcceleration(userDataDir)

  shell.name = DESKTOP_EDITION.displayName
  shell.icon = createFallbackIconBitmap
  // Language and graphics setting are looked up through the data directory, since the storage is
  // not open yet at this point.
  const startShell = () =>
    shell.start({
      gpu: !gpu.getGpuAccelerationState().disabled,
      lang: resolveRuntimeLang(userDataDir, edition),
      proxy: isDevelopment ? 'direct' : 'system',
      userAgentSuffix: `KestruneDesktop/${shell.version}`,
      pageMeta: { [SERVICE_ORIGINS_META]: writeServiceOrigins(origins) },
    })
  // Comes before the lock, so the test also passes beside a running program, and it needs no
  // services.
  if (argv.includes(SMOKE_TEST_ARGUMENT)) return startShell().then(() => shell.exit(0))
  // Only the first instance gets past this line, so a second one never starts services or opens
  // the storage.
  if (!(await shell.lockInstance(argv))) return shell.exit(0)

  // The shell and the services take longest, so the host gets ready meanwhile. It hears of their failures below.
  const starting = Promise.all([startShell(), options.startServices()])
  // Marks a failure as handled, in case a line before the `await` below throws and nobody gets to
  // wait for this promise. The `await` still receives the same error.
  starting.catch(() => {})

  // The system's language is passed as a function, since the shell is still starting.
  const locale = new MainLocale({ edition, readSystemLocaleTag: () => shell.systemLocale })
  const navigation = new NavigationSecurity({ shell, locale, isDevelopment })
  const gate = new IpcGate(shell, (url) => navigation.isTrustedRendererUrl(url))
  const crashReportUrl = `${origins.operations}${OPERATIONS_ROUTES.crashReport}`
  // An empty `CRASH_REPORT_URL` counts as missing, and the reports go to the operations service.
  const crashes = new MainCrashReporter({ shell, gate, submitUrl: environment['CRASH_REPORT_URL'] || crashReportUrl })
  // Other reasons for which the graphics process ends leave the count alone. After three that
  // count, the next start does without acceleration.
  shell.on('child-gone', ({ type, reason }) => {
    if (type === 'GPU' && (reason === 'crashed' || reason === 'oom')) gpu.recordGpuProcessCrash()
  })
  log.info(`[boot] main process OPERATIONS_API_URL = ${origins.operations}`)
  logStartupStep('crashReporter.ready')

  const storage = initStorage(userDataDir)
  // The timer is unreferenced, so it does not keep a process alive that is otherwise done.
  setTimeout(() => gpu.resetCrashCountIfHealthy(), GPU_HEALTHY_RESET_MS).unref()
  locale.initMainLocale({
    read: () => storage.get(PERSISTED_LOCALE_KEY),
    write: (next) => storage.set(PERSISTED_LOCALE_KEY, next),
    writeFollowSystem: (isFollowing) => storage.set(PERSISTED_FOLLOW_SYSTEM_KEY, isFollowing),
  })
  installMenu(shell, locale, isDevelopment)
  // The other old keys can wait until the window is open.
  purgeSensitiveRawKey(storage, 'credentials')
  const secureStore = new SecureStoreWrapper(storage, () => new SecureStorage(userDataDir, shell.secretStore))
  const operationsAuth = createOperationsAuth(() => secureStore)
  logStartupStep('storage.ready')

  const getToken = () => operationsAuth.getOperationsAuthToken()
  // `mainWindow` is declared further down. That works because the function is called later;
  // calling it before that declaration has run would throw. The tray, the chart windows and the
  // deep links are reached ahead of their declarations in the same way.
  const tokenRenewal = new TokenRenewal(getToken, { getMainWindow: () => mainWindow.getMainWindow() })
  const lentTokens = new LentTokens({ gate, dataOrigin: origins.data, getToken, onTokenRefused: tokenRenewal.ask })
  // The window refers to the tray and the tray to the window, so the type is written out to keep
  // TypeScript from inferring it in a circle.
  const mainWindow: MainWindow = new MainWindow({
    shell,
    storage,
    gate,
    locale,
    isDevelopment,
    lentTokens,
    // Asked anew each time, because a quit removes the icon and a refused quit brings it back.
    hasTray: () => tray.hasIcon,
  })
  const tray = new TrayManager({ shell, storage, locale, edition: DESKTOP_EDITION, mainWindow })
  const relay = createLiveRelay({
    shell,
    origins,
    getToken,
    onTokenRefused: tokenRenewal.ask,
    // A missing main window becomes an empty list, which `flat` drops: with two chart windows and
    // no main window, the result has two entries.
    getWindows: () => [mainWindow.getMainWindow() ?? [], chartWindows.getChartWindows()].flat(),
  })
  // Live events that were refused for an old token stand still until this call.
  operationsAuth.onFreshToken(() => relay.resumeWithFreshToken())
  const forgetDemand = (pageId: number) => relay.removeWindow(pageId)
  const chartWindows: ChartWindows = new ChartWindows({
    shell,
    storage,
    gate,
    mainWindow,
    isDevelopment,
    // Chart windows open at any time, so each is put under watch as it appears.
    onOpen: (window) => crashes.watchWindow(window),
    onDocumentEnd: forgetDemand,
  })
  // Used for the first window and again when a Mac user comes back after closing it. Everything
  // tied to a single window has to be connected in here, or the second one would lack it.
  const openMainWindow = async () => {
    const window = await mainWindow.createWindow({ trustedApiBaseUrls: [origins.operations, origins.data] })
    // Their state is kept, so that they can be restored with the next main window.
    window.on('closed', () => chartWindows.closeAllChartWindowsKeepingState())
    // Each of these events ends the document that asked for live data. Without them the relay
    // would go on serving demands that no page has any more.
    for (const event of ['new-document', 'page-gone', 'closed'] as const) {
      window.on(event, () => forgetDemand(window.pageId))
    }
    crashes.watchWindow(window)
    deepLinks.followWindow(window)
  }
  const deepLinks = new DeepLinks({ edition: DESKTOP_EDITION, mainWindow })
  shell.registerScheme(DESKTOP_EDITION.deepLinkScheme)
  // No window exists yet, so a login token from the arguments is held until a page has loaded.
  deepLinks.handleDeepLinkUrls(argv)
  shell.on('second-instance', (args) => deepLinks.handleDeepLinkUrls(args))
  shell.on('open-url', (url) => deepLinks.handleDeepLinkUrls([url]))
  // Stays undefined until the window is open. The optional calls below let a quit that comes
  // earlier pass over it.
  let updater: AppUpdater | undefined
  // The parts are stopped in this order, and started in the same order after a refusal.
  followLifecycle({ shell, mainWindow, tray }, [
    { start: () => updater?.start(), stop: () => updater?.stop() },
    { start: () => chartWindows.handleQuitCancelled(), stop: () => chartWindows.flushChartWindowsForShutdown() },
    { start: () => tray.init(), stop: () => tray.destroy() },
  ])

  // These handlers and the navigation guards have to be in place before the window opens, as its
  // page calls on them straight away.
  registerWindowControlHandlers({ shell, gate, mainWindow })
  registerStoreHandlers({ gate, storage, getSecureStore: () => secureStore, operationsAuth })
  navigation.registerNavigationGuards()
  logStartupStep('criticalIpc.ready')

  // The page asks for the session at once. Its key takes a tenth of a second to derive, and now nobody waits for that.
  operationsAuth.getOperationsAuthToken()

  // When the shell or the services have failed, the whole start rejects here and no window opens.
  await starting
  logStartupStep('shell.ready')
  await openMainWindow()
  logStartupStep('mainWindow.created')

  // An error in here skips the handlers that would have followed, but the window stays open and
  // the updater and the tray still start.
  try {
    registerWindowHandlers({
      shell,
      gate,
      getMainWindow: () => mainWindow.getMainWindow(),
      getChartWindows: () => chartWindows.getChartWindows(),
    })
    registerChartWindowHandlers(gate, chartWindows)
    registerRealtimeHandlers(gate, relay)
    registerDataKlineHandlers({
      gate,
      locale,
      // A function instead of `origins.data`, so the environment is read anew on each call.
      resolveDataKlineUrl: () => resolveDataMarketUrl(run),
      getOperationsAuthToken: getToken,
      fetchImpl: shell.fetch,
      onTokenRefused: tokenRenewal.ask,
    })
    registerGpuHandlers(gate, gpu)
    registerNotificationHandlers({ shell, gate, tray, mainWindow })
    for (const key of RETIRED_KEYS) purgeSensitiveRawKey(storage, key)
    secureStore.migrateFileCipherToPlatformBackend()
    secureStore.migrateSensitiveData()
    registerApplicationHandlers({ shell, gate, navigation })
    const wechatLogin = new WechatLoginWindow({ shell, locale, edition: DESKTOP_EDITION })
    registerWechatHandler({ gate, wechatLogin, mainWindow, deepLinks })
  } catch (error) {
    log.error('[IPC] Failed to register remaining handlers:', error)
    // Not awaited, so a slow report does not hold up the start. A failed request is caught inside.
    void reportFailure(shell, crashReportUrl, error)
  }
  logStartupStep('backgroundStartup.ready')

  updater = initAutoUpdater({
    shell,
    gate,
    locale,
    mainWindow,
    environment,
    feedUrl: resolveUpdateFeedUrl({ environment }),
  })
  // The icon appears only now. Until then `hasIcon` has nothing to report, and closing the last
  // window ends the program.
  tray.init()
  logStartupStep('postWindowServices.ready')
  // Registered last: with no window open yet, an earlier activation would have opened a second one
  // beside the window of the start.
  shell.on('activate', () => {
    if (mainWindow.getMainWindow()) mainWindow.bringForward()
    else void openMainWindow()
  })
}

function installMenu(shell: Shell, locale: MainLocale, isDev: boolean) {
  // The shell gets a complete new menu each time, because the labels are fixed when it is built.
  const install = () =>
    shell.setMenu(buildApplicationMenuTemplate({ platform: process.platform, isDev, locale: locale.getMainLocale() }))
  install()
  locale.onMainLocaleChange(install)
}

interface Lifecycle {
  shell: Shell
  mainWindow: MainWindow
  tray: TrayManager
}

function followLifecycle({ shell, mainWindow, tray }: Lifecycle, stoppables: Stoppable[]) {
  shell.on('second-instance', () => mainWindow.bringForward())
  // On a Mac a program goes on without windows until the user quits it, which takes an icon with a menu.
  shell.on('window-all-closed', () => {
    if (process.platform !== 'darwin' || !tray.hasIcon) shell.quit()
  })
  // This comes before the pages have agreed to close, so the parts are stopped on the chance that
  // the quit goes through, and a refusal has to undo all of it.
  shell.on('before-quit', () => {
    mainWindow.setAppQuitting(true)
    for (const { stop } of stoppables) stop()
  })
  shell.on('quit-refused', () => {
    mainWindow.setAppQuitting(false)
    for (const { start } of stoppables) start()
  })
}

/** Part of the program is missing now, which the user may not notice for a while. */
async function reportFailure(shell: Shell, url: string, failure: unknown) {
  // Read once, so that the id and the timestamp agree.
  const now = Date.now()
  // A thrown value that is no `Error` has no stack, and `JSON.stringify` leaves the field out.
  const report = {
    id: `register-handlers-${now}`,
    timestamp: now,
    type: 'main',
    reason: `registerRemainingIpcHandlers failed: ${messageOf(failure)}`,
    stack: failure instanceof Error ? failure.stack : undefined,
    version: shell.version,
    platform: process.platform,
    arch: process.arch,
  }
  // A report that can't be sent leaves a warning in the log and is not tried again.
  try {
    await shell.fetch(url, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(report),
      signal: AbortSignal.timeout(FAILURE_REPORT_TIMEOUT_MS),
    })
  } catch (error) {
    log.warn('[IPC] 上报 registerRemainingIpcHandlers 失败异常时出错:', error)
  }
}
