/*
 * Keeps the lists of installed and collected scripts, folders and favourite templates, and stores
 * each change through `save`. An installed script is held in two places, its key in
 * `installedScriptIds` and its entry in `strategyLibrary`, and `libraryIdOf` leads from the one to
 * the other. Installing and uninstalling therefore look after both lists, and uninstalling also
 * clears what the chart remembers of the script.
 */
import { nextUpdatedAt } from '#scripts/library/SavedScript.ts'
import { withoutActivations } from './activeScriptsSlice.ts'
import type { InstalledScriptData, ScriptFolder, ScriptSlice, StrategyLibraryEntry } from './ScriptState.ts'

/** The scripts that the user has installed or collected, the folders, and the favourite templates. */
export function librarySlice({ get, save }: ScriptSlice) {
  const isScriptInstalled = (installKey: string): boolean => get().installedScriptIds.includes(installKey)

  // The time is set last, so an `updatedAt` within the patch does not count: a patched entry bears
  // the time of the change.
  function patchEntries(matches: (entry: StrategyLibraryEntry) => boolean, patch: Partial<StrategyLibraryEntry>): void {
    const patched = (entry: StrategyLibraryEntry) => ({ ...entry, ...patch, updatedAt: Date.now() })
    save({ strategyLibrary: get().strategyLibrary.map((entry) => (matches(entry) ? patched(entry) : entry)) })
  }

  function removeFromLibrary(id: string): void {
    save({ strategyLibrary: get().strategyLibrary.filter((entry) => entry.id !== id) })
  }

  return {
    isScriptInstalled,
    removeFromLibrary,

    addToLibrary(entry: StrategyLibraryEntry): void {
      const isSame = (other: StrategyLibraryEntry) =>
        other.id === entry.id || libraryIdentityOf(other) === libraryIdentityOf(entry)
      // A script that is held already, by id or by identity, takes on the new fields at its old
      // place in the list instead of appearing twice.
      if (get().strategyLibrary.some(isSame)) patchEntries(isSame, entry)
      else save({ strategyLibrary: [...get().strategyLibrary, entry] })
    },

    updateInLibrary(id: string, patch: Partial<StrategyLibraryEntry>): void {
      patchEntries((entry) => entry.id === id, patch)
    },

    installScript(installKey: string, data?: InstalledScriptData): void {
      const { installedScriptIds, strategyLibrary } = get()
      // A script's twin, with the same title and code, stands for both. When it is removed, neither has an entry.
      const isHeld = ({ id, title, code }: StrategyLibraryEntry) =>
        id === libraryIdOf(installKey) || (title === data?.title && code === data.code)
      // Without data there is nothing to make an entry of, and only the key is recorded.
      const isNew = data && !strategyLibrary.some(isHeld)
      // An installed key whose entry is missing goes on when data is given, and gets its entry
      // back. The set below keeps the key from being listed twice.
      if (isScriptInstalled(installKey) && !isNew) return
      save({
        installedScriptIds: [...new Set([...installedScriptIds, installKey])],
        strategyLibrary: isNew ? [...strategyLibrary, entryOf(installKey, data)] : strategyLibrary,
      })
    },

    uninstallScript(installKey: string): void {
      if (!isScriptInstalled(installKey)) return
      // Both the bare key and the `installed_` id are cleared, so no activation, visibility or
      // input stays behind under either.
      save({
        installedScriptIds: get().installedScriptIds.filter((key) => key !== installKey),
        ...withoutActivations(get(), [installKey, libraryIdOf(installKey)]),
      })
      removeFromLibrary(libraryIdOf(installKey))
    },

    addFolder: (folder: ScriptFolder): void => save({ scriptFolders: [...get().scriptFolders, folder] }),

    /** The scripts in the folder keep its id. */
    removeFolder(folderId: string): void {
      save({ scriptFolders: get().scriptFolders.filter(({ id }) => id !== folderId) })
    },

    // A folder without a time counts as 0 for `nextUpdatedAt`. One that has a time overrides that
    // 0, as it is spread later.
    renameFolder(folderId: string, name: string): void {
      // Without the time, another device's list would bring the old name back.
      const rename = (folder: ScriptFolder) =>
        folder.id === folderId ? { ...folder, name, updatedAt: nextUpdatedAt({ updatedAt: 0, ...folder }) } : folder
      save({ scriptFolders: get().scriptFolders.map(rename) })
    },

    toggleFavoriteTemplate(templateId: string): void {
      const ids = get().favoriteTemplateIds
      save({
        favoriteTemplateIds: ids.includes(templateId) ? ids.filter((id) => id !== templateId) : [...ids, templateId],
      })
    },
  }
}

export function libraryIdOf(installKey: string): string {
  return `installed_${installKey}`
}

/**
 * Titles that differ only in case are the same here, while the code must match exactly. The null
 * character keeps neighbouring parts apart: "ab" and "c" do not read like "a" and "bc".
 */
export function libraryIdentityOf({ title, language, kind, code }: StrategyLibraryEntry): string {
  return [title.toLowerCase(), language, kind, code].join('\0')
}

function entryOf(installKey: string, data: InstalledScriptData): StrategyLibraryEntry {
  const { title, description, code, kind, language = 'pine', tags = [] } = data
  const now = Date.now()
  const id = libraryIdOf(installKey)
  return { id, title, description, kind, language, code, category: 'custom', tags, createdAt: now, updatedAt: now }
}
