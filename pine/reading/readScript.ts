import type { ScriptModule } from '#pine/interpreter/ScriptModule.ts'
import { readModule, type ScriptReading } from './ScriptReader.ts'

/**
 * Reads a script and its libraries without running them. What is found in a library stands at the script's `import`,
 * which is the place that whoever reads the script can go to.
 */
export function readScript(module: ScriptModule): ScriptReading {
  const reading = readModule(module)
  if (module.imports.size === 0) return reading
  const read = new Set([module])
  const findings = [...reading.findings]
  const doubtfulRequests = new Set(reading.doubtfulRequests)
  for (const statement of module.program.body) {
    const library = statement.type === 'ImportStatement' && module.imports.get(statement.alias)
    if (!library) continue
    const { line, column } = statement
    for (const part of library.withImports()) {
      if (read.has(part)) continue
      read.add(part)
      const own = readModule(part)
      for (const finding of own.findings)
        findings.push({
          ...finding,
          line,
          column,
          library: { path: part.path, line: finding.line, column: finding.column },
        })
      for (const request of own.doubtfulRequests) doubtfulRequests.add(request)
    }
  }
  return { ...reading, findings, doubtfulRequests }
}
