export * from './core'
export * from '../lib/feature-flags'
export * from './turns'
