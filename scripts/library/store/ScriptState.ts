import type { PageText } from '#app/i18n/i18n.ts'
import type { PineDiagnostic } from '#packages/core/scripts/PineScriptResult.ts'
import type { ScriptKind } from '#packages/core/wire/scriptSync.ts'
import type { BacktestConfig, BacktestRange, BacktestTradeDirection } from '#pine/backtest/BacktestConfig.ts'
import type { ScriptLogCategory } from '#scripts/library/classifyScriptLogCategory.ts'
import type { SavedScript } from '#scripts/library/SavedScript.ts'
import type { NamespaceContext } from '#state/persistence/namespaces.ts'

export type InputOverrideValue = number | string | boolean

export interface ScriptWriteReceipt {
  namespace: NamespaceContext['namespace']
  namespaceGeneration: number
}

/** Stands for a script whose newest change has not reached the disk. */
export interface ScriptWriteBaseline extends ScriptWriteReceipt {
  /** As last confirmed on disk. Null for a script that is not there yet. */
  code: string | null
  revision: number
}

export interface ScriptWriteOptions {
  /** A context that is no longer current makes the action throw, before it changes anything. */
  context?: NamespaceContext
  /** The promise resolves when the list is on disk, and rejects when the write failed or the user changed. */
  onPersist?: (written: Promise<ScriptWriteReceipt>) => void
}

/** What is copied of a template or a community script when it is installed. */
export interface InstalledScriptData {
  title: string
  description: string
  code: string
  kind: ScriptKind
  language?: 'pine'
  tags?: string[]
}

export interface StrategyLibraryEntry extends Required<InstalledScriptData> {
  id: string
  category: string
  createdAt: number
  updatedAt: number
  favorite?: boolean
  rating?: number
  notes?: string
  backtestSummary?: unknown
  folderId?: string
}

export interface ScriptFolder {
  id: string
  name: string
  /** Of two devices' names for the folder, the newer one stays. */
  updatedAt?: number
}

/** An error of a script, with the text in which it is. */
export interface LoggedScriptError extends Pick<PineDiagnostic, 'line' | 'column' | 'message'> {
  code: string
}

export interface ScriptLogEntry {
  /** Milliseconds. */
  time: number
  level: 'info' | 'warn' | 'error' | 'success'
  message: PageText
  category?: ScriptLogCategory
  /** What the line tells of, if that is an error of the script. */
  error?: LoggedScriptError
}

export interface EditorDraft {
  code: string
  scriptId: string | null
  language: 'pine'
  /** Drafts of older versions have none. */
  baseline?: string | null
  timestamp: number
}

/**
 * An activation id names a script on the chart: a saved script's id, or "installed_" and an install key, which is also
 * the id of the installed script's library entry.
 */
export interface ScriptFields {
  /** True once the current user's scripts have been read. */
  isLoaded: boolean

  savedScripts: SavedScript[]
  localScriptWriteBaselines: Record<string, ScriptWriteBaseline>
  /** Removed here, and still to be deleted on the service. One that has no cloud id yet stands by its own. */
  deletedCloudScriptIds: string[]
  cloudSyncStatus: 'idle' | 'syncing' | 'success' | 'error'
  /** ISO 8601. */
  lastSyncAt: string | null

  editorVisible: boolean
  scriptSidebarVisible: boolean
  currentLanguage: 'pine'
  currentCode: string
  currentScriptId: string | null
  /**
   * What the editor's text began with: the saved script's text as the editor last took it in, or the template's that was
   * loaded. A saved script whose stored text is another one has been changed elsewhere since.
   */
  draftBaseline: string | null
  selectedTemplateId: string | null
  /** The name under which the editor's script was loaded, until it is saved as the user's own. */
  loadedTemplateName: string | null
  parseErrors: PineDiagnostic[]
  isRunning: boolean
  outputLogs: ScriptLogEntry[]

  activeScriptIds: string[]
  /** A script without an entry is visible. */
  scriptVisibilityById: Record<string, boolean>
  /** By activation id, and then by the input's title. */
  scriptInputOverridesById: Record<string, Record<string, InputOverrideValue>>

  strategyLibrary: StrategyLibraryEntry[]
  installedScriptIds: string[]
  scriptFolders: ScriptFolder[]
  favoriteTemplateIds: string[]

  backtestConfig: BacktestConfig
  explicitBacktestConfigFields: string[]
  backtestComputeRange: BacktestRange
  backtestComputeStartDate: string
  backtestComputeEndDate: string
  /** These six repeat the compute range under the names that older versions read. */
  backtestViewRange: BacktestRange
  backtestViewStartDate: string
  backtestViewEndDate: string
  backtestRange: BacktestRange
  backtestStartDate: string
  backtestEndDate: string
  tradeDirection: BacktestTradeDirection
  showScriptSignalShapes: boolean
}

export interface ScriptSlice {
  get: () => ScriptFields
  set: (patch: Partial<ScriptFields>) => void
  /** Sets the fields, and stores each under its own name. */
  save: (patch: Partial<ScriptFields>) => void
}
