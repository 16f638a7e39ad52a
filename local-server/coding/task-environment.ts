import { once } from 'node:events'
import { createServer } from 'node:net'
import { asRecord, isRecord, type JsonRecord, textsOf } from '../../shared/json'
import type { Session } from '../workbench/records'

const isName = (name: string) => /^[A-Za-z_]\w*$/.test(name)

const environmentOf = ({ environment }: JsonRecord): JsonRecord => asRecord(environment)

/** A port of its own for each name that a project has for one: its tasks can run side by side. */
export async function portsFor(project: JsonRecord): Promise<Readonly<Record<string, string>>> {
  const names = textsOf(environmentOf(project).port_names).filter(isName)
  const servers = await Promise.all(
    names.map(async () => {
      const server = createServer().listen(0, '127.0.0.1')
      await once(server, 'listening')
      return server
    }),
  )
  // All at once, or the same port would come back.
  const ports = servers.map((server) => {
    const address = server.address()
    server.close()
    return isRecord(address) ? String(address.port) : ''
  })
  return Object.fromEntries(names.map((name, at) => [name, ports[at] ?? '']))
}

/** Commands start without a shell, but people write `--port $PORT` all the same. Other names stay as they are. */
export const withVariables = (
  argv: readonly string[],
  variables: Readonly<Record<string, string>>,
): readonly string[] =>
  argv.map((word) =>
    word.replaceAll(/\$(?:{(\w+)}|(\w+))/g, (all, braced: string, plain: string) => {
      const name = braced ?? plain
      return Object.hasOwn(variables, name) ? (variables[name] ?? all) : all
    }),
  )

/** What the programs of a task get besides the person's own environment. */
export function variablesOf(project: JsonRecord | undefined, session: Session) {
  const { variables } = environmentOf(project ?? {})
  const given = isRecord(variables) ? Object.entries(variables) : []
  return {
    ...Object.fromEntries(
      given.flatMap(([name, value]) => (isName(name) ? [[name, String(value)]] : [])),
    ),
    ...session.ports,
  }
}
