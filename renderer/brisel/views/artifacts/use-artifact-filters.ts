/*
 * Builds the filters over a list of artifacts from the values that occur in it. The values are
 * gathered for each filter first; they decide which of the caller's choices still hold, and both
 * together make the descriptors. The hook keeps no choice itself: `filtering` comes from the
 * caller, and a change goes back through `onChange` as a whole new filtering.
 */
import { useMemo } from 'react'
import { useTexts } from '../../../lib/i18n'
import { isFilterActive, type FilterDescriptor } from '../../components/collection/filters'
import { compareNames } from '../../lib/compare-names'
import { VISIBILITY_ORDER } from '../../lib/sharing/audience'
import {
  ALL,
  FILTERS,
  NO_FILTER,
  valuesOf,
  type FilterName,
  type Filtering,
  type ListedArtifact,
} from './artifact-list'
import type { useMembers } from './members'
import { audienceLabel } from './share-hint'

type Texts = ReturnType<typeof useTexts<'artifacts'>>
type Options = readonly (readonly [value: string, label: string])[]
type Members = ReturnType<typeof useMembers>

/** The choices of each filter, as far as such artifacts are there. */
const OPTIONS: Readonly<
  Record<FilterName, (values: ReadonlySet<string>, t: Texts, members: Members) => Options>
> = {
  type: (values) => [...values].toSorted().map((type) => [type, type.toUpperCase()]),
  status: (values, t) => [
    ...(values.has('shared') ? ([['shared', t('publish.shared')]] as const) : []),
    ...(values.has('not_shared') ? ([['not_shared', t('status.notShared')]] as const) : []),
  ],
  // Walks the fixed order and not the values, so the choices keep their order whatever the list
  // holds. A value that is missing from `VISIBILITY_ORDER` gets no option.
  access: (values, _t, { orgName }) =>
    VISIBILITY_ORDER.filter((access) => values.has(access)).map((access) => [
      access,
      audienceLabel(access, orgName),
    ]),
  // 'me' stands first and 'unknown' last; those between are sorted by the name that is shown, not
  // by id.
  owner: (values, t, { ownerName }) => [
    ...(values.has('me') ? ([['me', t('artifactsView.filter.me')]] as const) : []),
    ...[...values]
      .filter((owner) => owner !== 'me' && owner !== 'unknown')
      .map((owner) => [owner, ownerName(owner)] as const)
      .toSorted(([, one], [, other]) => compareNames(one, other)),
    ...(values.has('unknown') ? ([['unknown', ownerName('unknown')]] as const) : []),
  ],
}

const ALL_LABELS = {
  type: 'artifactsView.filter.allTypes',
  status: 'artifactsView.filter.allStatuses',
  access: 'artifactsView.filter.allAccess',
  owner: 'artifactsView.filter.allOwners',
} as const

/** A filter is offered where it makes a difference. One whose choice is gone lets everything through. */
export function useArtifactFilters(
  listed: readonly ListedArtifact[],
  members: Members,
  filtering: Filtering,
  onChange: (filtering: Filtering) => void,
) {
  const t = useTexts('artifacts')
  const values = useMemo(
    () => new Map(FILTERS.map((name) => [name, valuesOf(listed, name)] as const)),
    [listed],
  )
  // With the owners 'me' and 'a', a choice of 'a' is kept. Once only 'a' is left, the set has a
  // single value and the filter goes back to what `NO_FILTER` says.
  const effective = useMemo(
    () =>
      FILTERS.reduce<Filtering>((kept, name) => {
        const known = values.get(name)
        const isKept = known && known.size > 1 && known.has(filtering[name])
        return isKept ? { ...kept, [name]: filtering[name] } : kept
      }, NO_FILTER),
    [values, filtering],
  )
  const descriptors = FILTERS.flatMap((name): readonly FilterDescriptor[] => {
    const known = values.get(name) ?? new Set()
    // The same bound as for `effective`: a filter that isn't shown has no choice in force either,
    // so nothing is hidden by a control that nobody can see.
    if (known.size < 2) return []
    const options: Options = [[ALL, t(ALL_LABELS[name])], ...OPTIONS[name](known, t, members)]
    return [
      {
        id: name,
        label: t(`artifactsView.filter.${name}`),
        value: effective[name],
        allValue: ALL,
        options: options.map(([value, label]) => ({ value, label })),
        // Starts from `effective` and not from `filtering`, so a choice that no longer holds is
        // not carried into the next one.
        onChange: (next: string) => onChange({ ...effective, [name]: next }),
      },
    ]
  })
  return { effective, descriptors, isActive: descriptors.some(isFilterActive) }
}
