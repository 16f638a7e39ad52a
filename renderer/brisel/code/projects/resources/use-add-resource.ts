/*
 * Adds code to a project in two ways: a folder chosen in the dialog of the host, or a repository
 * by its address. Both look for duplicates in `resources`, make a fresh id and hand the result to
 * `add`, while messages go to `onError`. A folder is first resolved by the coding API, so that way
 * is asynchronous and has a busy flag. A repository is described right here without a request, so
 * the caller learns at once whether it was added.
 */
import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf, readable } from '../../../../lib/message-of'
import { host } from '../../../../platform/host'
import { codingApi } from '../../../api/coding/client'
import type { CodeProjectResource, GitHubRepository } from '../../../api/coding/records/projects'
import {
  folderName,
  isRepositoryAddress,
  makeResourceId,
  normalizeRepositoryUrl,
  repositoryNameFromUrl,
  resourceLocation,
} from './resource-identity'

export const EXAMPLE_ADDRESS = 'https://github.com/example/atlas.git'

interface Adding {
  readonly resources: readonly CodeProjectResource[]
  readonly add: (resource: CodeProjectResource) => void
  /** Empty once all is well again. */
  readonly onError: (error: string) => void
}

/** Folders that the person chooses, and repositories that they name. */
export function useAddResource({ resources, add, onError }: Adding) {
  const t = useTexts('code')
  const [isAddingFolder, setIsAddingFolder] = useState(false)

  const addFolder = async (): Promise<void> => {
    const answer = await host.pickCodeFolder()
    if (!answer.ok) {
      // Closing the dialog is no failure, so it ends without a message.
      if ('cancelled' in answer) return
      onError(readable(answer.reason, t('projectResources.errors.chooseFolder')))
      return
    }
    const { path } = answer
    // A folder is there already if it is the place of a resource, whatever the case of its
    // letters, or exactly the `local_path` of one.
    const isThere = (one: CodeProjectResource) =>
      resourceLocation(one).toLowerCase() === path.toLowerCase() || one.local_path === path
    if (resources.some(isThere)) {
      onError(t('projectResources.errors.duplicateResource'))
      return
    }
    // Set only after the dialog and the check for duplicates, so it covers just the request.
    // `finally` takes it back after a failure too.
    setIsAddingFolder(true)
    try {
      // Only a proposal: what reaches `add` is the resource that the API answers with.
      const proposed = { id: makeResourceId(path), name: folderName(path), path }
      add(await codingApi.resolveLocalResource({ ...proposed, base_branch: null, commands: [] }))
      onError('')
    } catch (failure) {
      onError(messageOf(failure, t('projectResources.errors.inspectFolder')))
    } finally {
      setIsAddingFolder(false)
    }
  }

  /** Answers whether it was added. */
  const addRepository = (typed: string, picked?: GitHubRepository): boolean => {
    const address = typed.trim()
    const isThere = ({ source_url: url }: CodeProjectResource) =>
      url !== undefined && normalizeRepositoryUrl(url) === normalizeRepositoryUrl(address)
    if (!isRepositoryAddress(address)) {
      onError(t('projectResources.errors.invalidUrl', { example: EXAMPLE_ADDRESS }))
      return false
    }
    if (resources.some(isThere)) {
      onError(t('projectResources.errors.duplicateRepository'))
      return false
    }
    // The address is kept as it was typed, apart from the trimming. Only a picked repository
    // brings a branch and the account to clone with; for a typed address the branch stays
    // undefined and the connector fields are left out.
    add({
      kind: 'repository',
      id: makeResourceId(address),
      name: repositoryNameFromUrl(address),
      source_url: address,
      default_branch: picked?.default_branch,
      checkout_strategy: 'clone',
      commands: [],
      ...(picked && {
        provider: 'github',
        repository: picked.full_name,
        connector_name: picked.connection_name,
        use_connector_for_clone: true,
      }),
    })
    onError('')
    return true
  }
  return { isAddingFolder, addFolder, addRepository }
}
