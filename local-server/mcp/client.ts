import {
  asList,
  asRecord,
  asText,
  isRecord,
  isText,
  type JsonRecord,
  recordsOf,
} from '../../shared/json'
import { NetworkError } from './internet'
import { ask, endSession, SessionLost, tell } from './wire'
import type { Line, Session } from './wire'

/** Works with the tools of one MCP server. A session begins with the first use, and is kept. */
export interface McpClient {
  readonly listTools: (signal?: AbortSignal) => Promise<readonly McpTool[]>
  /** What goes wrong is an answer, too: the model can act on it. */
  readonly callTool: (name: string, args: JsonRecord, signal: AbortSignal) => Promise<ToolAnswer>
  readonly close: () => Promise<void>
}

export interface McpTool {
  readonly name: string
  readonly description: string
  readonly parameters: JsonRecord
  /** The server says so. */
  readonly readOnly: boolean
}

export interface ToolAnswer {
  readonly text: string
  readonly ok: boolean
  /** The bytes of its pictures. */
  readonly pictures?: readonly Buffer[]
}

const PROTOCOL = '2025-06-18'
const LIST_TIMEOUT_MS = 30_000
/** Some tools work for minutes. */
const CALL_TIMEOUT_MS = 10 * 60_000
const FAREWELL_MS = 5000
const MAX_PAGES = 50
/** A server can say anything of itself, and a model has to read it all. */
const MOST_TOOLS = 250
const MOST_DESCRIPTION = 2000
const MOST_SCHEMA = 20_000

export function openMcpClient(line: Line): McpClient {
  let session: Promise<Session> | null = null

  const request = async (
    method: string,
    params: JsonRecord,
    signal: AbortSignal,
    isRetry = false,
  ): Promise<JsonRecord> => {
    session ??= beginSession(line, signal).catch((error: unknown) => {
      session = null
      throw error
    })
    const begun = session
    try {
      return (await ask(line, await begun, { method, params }, signal)).result
    } catch (error) {
      if (!(error instanceof SessionLost)) throw error
      if (session === begun) session = null
      // One that forgets a new session as well would be asked thousands of times.
      if (isRetry) throw new NetworkError('unreachable')
      return request(method, params, signal, true)
    }
  }

  return {
    async listTools(stopped) {
      const patience = AbortSignal.timeout(LIST_TIMEOUT_MS)
      const signal = stopped ? AbortSignal.any([stopped, patience]) : patience
      const tools = new Map<string, McpTool>()
      let cursor = ''
      for (let page = 0; page < MAX_PAGES; page += 1) {
        const result = await request('tools/list', cursor ? { cursor } : {}, signal)
        for (const tool of asList(result.tools)) {
          // Providers refuse all tools for one without a name.
          if (!isRecord(tool) || !isText(tool.name) || tools.has(tool.name)) continue
          tools.set(tool.name, readTool(tool))
          if (tools.size === MOST_TOOLS) return [...tools.values()]
        }
        cursor = asText(result.nextCursor)
        if (cursor === '') break
      }
      return [...tools.values()]
    },
    async callTool(name, args, signal) {
      const limited = AbortSignal.any([signal, AbortSignal.timeout(CALL_TIMEOUT_MS)])
      try {
        const result = await request('tools/call', { name, arguments: args }, limited)
        const pictures = picturesOf(result)
        const answer = { text: textOf(result), ok: result.isError !== true }
        return pictures.length > 0 ? { ...answer, pictures } : answer
      } catch (error) {
        signal.throwIfAborted()
        return { text: error instanceof Error ? error.message : String(error), ok: false }
      }
    },
    async close() {
      const open = await session?.catch(() => null)
      session = null
      if (open) await endSession(line, open, AbortSignal.timeout(FAREWELL_MS))
    },
  }
}

async function beginSession(line: Line, signal: AbortSignal): Promise<Session> {
  const params = {
    protocolVersion: PROTOCOL,
    capabilities: {},
    clientInfo: { name: 'Verdile Brisel', version: '1' },
  }
  const { result, sessionId } = await ask(line, null, { method: 'initialize', params }, signal)
  const session = { id: sessionId, protocol: asText(result.protocolVersion) || PROTOCOL }
  const heard = await tell(line, session, { method: 'notifications/initialized' }, signal)
  heard.resume()
  return session
}

function readTool(tool: JsonRecord): McpTool {
  const hints = asRecord(tool.annotations)
  const description = asText(tool.description) || asText(tool.title) || asText(hints.title)
  // Some providers refuse an object that doesn't name its fields, also where there are none.
  const noFields = { type: 'object', properties: {} }
  const schema = { ...noFields, ...asRecord(tool.inputSchema) }
  return {
    name: asText(tool.name),
    description: description.slice(0, MOST_DESCRIPTION),
    parameters: JSON.stringify(schema).length > MOST_SCHEMA ? noFields : schema,
    readOnly: hints.readOnlyHint === true,
  }
}

const picturesOf = ({ content }: JsonRecord) =>
  recordsOf(content)
    .filter(({ type }) => type === 'image')
    .map(({ data }) => Buffer.from(asText(data), 'base64'))

/** An answer in words. What is no text is named by its kind. */
function textOf({ content, structuredContent }: JsonRecord): string {
  const parts = recordsOf(content).map((part) => {
    const resource = isRecord(part.resource) ? part.resource : part
    return (
      asText(part.text) || asText(resource.text) || asText(resource.uri) || `[${asText(part.type)}]`
    )
  })
  if (parts.length > 0) return parts.join('\n\n')
  return structuredContent === undefined ? '' : JSON.stringify(structuredContent)
}
