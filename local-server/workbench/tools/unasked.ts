import type { Session } from '../records'
import { ownCommands } from './own-commands'
import { wayWithoutNetwork } from './own-network'
import { runsWhatWasThere } from './package-scripts'
import type { Script } from './package-scripts'

/** Words that start a line without a way out of its own network. None where it has all that the person has. */
export type Start = readonly string[]

/** These change what lies elsewhere, such as a database, also through a file. A file such as `reset.css` does not. */
const REACHES_OUT =
  /(?<![a-z]|--)(?:deploy|destroy|docker|drop(?:db|user)?|execute|migrate|podman|publish|purge|push|release|reset|rollback|upload)(?![a-z]|\.(?:json|s?css|spec|test)\b)|--publish[\s=](?:always|on)/i

/** Programs that send something, or work on another computer. */
const SENDS =
  /(?<![\w-])(?:ansible(?:-playbook)?|aws|az|cdk|curl|firebase|fly|flyctl|gcloud|gh|glab|gsutil|helm|heroku|kubectl|netlify|pulumi|rclone|rsync|s3cmd|scp|serverless|sftp|ssh|supabase|terraform|tofu|vercel|wget|wrangler)(?![\w./:-])/

/** Folders and kinds of builds have such names, too: `rm -rf release`, `dotnet build -c Release`. */
const NAMES_ONLY =
  /(?<=^|[&|;]\s*)(?:rm|rimraf|mkdir)\s[^&|;`$\n]*|(?<=\b(?:dotnet|swift|cmake|xcodebuild)\s[^&|;`$\n]*)-[\w-]+[\s=]release\b/gi

/**
 * How a line starts that nobody is asked about: one of the project's own, as far as it stays in its folder, and
 * unless somebody has put another command behind it since the task began. Null for all others.
 */
export async function startUnasked(
  session: Session,
  line: string,
  scripts: readonly Script[],
): Promise<Start | null> {
  const { tests, others } = await ownCommands(session.workspace_path)
  if (![...tests, ...others].includes(line)) return null
  const run = [line, ...scripts.map(({ text }) => text)].map((one) =>
    one.replaceAll(NAMES_ONLY, ''),
  )
  const isOwn = !run.some((one) => REACHES_OUT.test(one)) && (await runsWhatWasThere(session, line))
  if (!isOwn) return null
  const start = session.network_access === true ? null : await wayWithoutNetwork()
  return start ?? (run.some((one) => SENDS.test(one)) ? null : [])
}
