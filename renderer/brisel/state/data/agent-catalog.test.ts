/*
 * Runs the agent catalogue through its hooks with the coding API mocked, to pin what a refresh
 * does to requests already under way. Mounting the catalogue hook sends the first engine request,
 * which is held open while both model hooks share one failing request. A refresh then asks for
 * both anew, and the old engine answer is let through last.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { codingApi } from '../../api/coding/client'
import { readEngine } from '../../api/coding/records/computers'
import { refreshAgentCatalog, useCodeAgentCatalog, useEngineModels } from './agent-catalog'

const settle = () => act(async () => undefined)

test('an answer for an earlier account is dropped, and models that failed are asked for again', async () => {
  let answerLate = () => {}
  const engines = vi.spyOn(codingApi, 'engines').mockReturnValueOnce(
    new Promise((resolve) => {
      answerLate = () => resolve([readEngine({ id: 'old' })])
    }),
  )
  engines.mockResolvedValue([readEngine({ id: 'codex' })])
  const models = vi.spyOn(codingApi, 'models').mockRejectedValueOnce(new Error('No answer.'))
  // The one that answers in chats comes first, and is not known yet.
  models.mockResolvedValue(['', 'gpt'])
  const { result } = renderHook(() => ({
    catalog: useCodeAgentCatalog(),
    first: useEngineModels('codex'),
    second: useEngineModels('codex'),
  }))
  expect(result.current.first.isLoading).toBe(true)
  await settle()
  expect(models).toHaveBeenCalledOnce()
  expect(result.current.first).toMatchObject({ ids: [], error: 'No answer.', isLoading: false })

  refreshAgentCatalog()
  await settle()
  // The refresh has moved the generation on, so readEngines drops this answer and 'old' never
  // replaces 'codex'.
  answerLate()
  await settle()
  expect(result.current.catalog.engines.map(({ id }) => id)).toEqual(['codex'])
  // From ['', 'gpt'] the empty first entry is filtered out of ids but still taken as usual.
  expect(result.current.second).toEqual({
    ids: ['gpt'],
    usual: '',
    error: '',
    isLoading: false,
  })
})
