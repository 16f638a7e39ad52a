import { useState } from 'react'
import { textOf } from '../../../../shared/json'
import { type PlainTextKey, useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { fetchSavedConnection, type SavedConnection } from '../../api/connections/connectors'
import { listSharePointLibraries } from '../../api/connections/sharepoint'
import { useLoad } from '../common/use-load'

interface Choice {
  readonly value: string
  readonly label: string
}

interface Loading {
  /** What the choices belong to: another one empties them. Empty while there is nothing to ask for. */
  readonly of: string
  readonly load: () => Promise<readonly Choice[]>
  readonly none: PlainTextKey<'library'>
  readonly failed: PlainTextKey<'library'>
}

/** Choices that the server has to tell, of which the first one is taken until the person takes another. */
function useChoices({ of, load, none, failed }: Loading) {
  const t = useTexts('library')
  const { value: choices = [], error, isLoading } = useLoad(of || null, '', load)
  const [picked, setPicked] = useState({ of: '', value: '' })
  const message = () => {
    if (error !== undefined) return messageOf(error, t(failed))
    return of && !isLoading && choices.length === 0 ? t(none) : ''
  }
  const value = picked.of === of ? picked.value : (choices[0]?.value ?? '')
  return {
    choices,
    message: message(),
    value,
    pick: (next: string) => setPicked({ of, value: next }),
  }
}

const sitesOf = ({ fields }: SavedConnection): readonly Choice[] =>
  textOf(fields?.['site_urls'])
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
    .map((site) => ({ value: site, label: site }))

/** Where files are taken from: a connection, one of its sites, one of the site's libraries. */
export function usePlaces(connections: readonly SavedConnection[]) {
  const [connection, pickConnection] = useState(connections[0]?.name ?? '')
  const sites = useChoices({
    of: connection,
    load: () => fetchSavedConnection('sharepoint', connection).then(sitesOf),
    none: 'sharepoint.import.noSites',
    failed: 'sharepoint.import.connectionLoadFailed',
  })
  const site = sites.value
  const libraries = useChoices({
    of: site && `${connection}\n${site}`,
    load: async () =>
      (await listSharePointLibraries(connection, site)).libraries.map(({ id, name }) => ({
        value: textOf(id),
        label: textOf(name),
      })),
    none: 'sharepoint.import.noLibraries',
    failed: 'sharepoint.import.librariesFailed',
  })
  return {
    connection,
    pickConnection,
    sites,
    libraries,
    message: sites.message || libraries.message,
  }
}
