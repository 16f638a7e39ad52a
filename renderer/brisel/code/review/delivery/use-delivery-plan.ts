import { useEffect, useEffectEvent } from 'react'
import { lookAgain } from '../../../../lib/page/look-again'
import { codingApi } from '../../../api/coding/client'
import type { DeliveryPlan } from '../../../api/coding/records/review'
import { useLoad, type Load } from '../../../components/common/use-load'

const DELIVERY_PLAN_POLL_MS = 30_000

/**
 * How the repositories of a task stand on their way to others.
 * @param version changes with what the task has to deliver
 */
export function useDeliveryPlan(taskId: string, version: string): Load<DeliveryPlan> {
  const load = useLoad(taskId, version, () => codingApi.deliveryPlan(taskId))
  // Others go on working on what is published.
  const isPublished = load.value?.items.some(({ status }) => status === 'published') ?? false
  const look = useEffectEvent(() => load.refresh())
  useEffect(
    () => (isPublished ? lookAgain(() => look(), DELIVERY_PLAN_POLL_MS) : undefined),
    [isPublished],
  )
  return load
}
