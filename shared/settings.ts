import type { ProviderKeySetting } from './model-providers'

export interface Setting {
  /** Of a `secret` only the server knows the text. A `provider` is one's id. */
  readonly kind: 'text' | 'flag' | 'number' | 'json' | 'provider' | 'secret'
  /** What holds until somebody chooses. */
  readonly usual?: string
  /** The server finds it out by itself. */
  readonly isFoundOut?: true
  /** Older servers lack it, and refuse what they don't know. */
  readonly isLater?: true
}

/**
 * The settings that the local server keeps for a person, by its names. Page and server both go by
 * this table: a new setting is one line here.
 */
export const SETTINGS = {
  anthropic_api_key: { kind: 'secret' },
  openai_api_key: { kind: 'secret' },
  gemini_api_key: { kind: 'secret' },
  openai_compatible_api_key: { kind: 'secret' },
  quorl_api_key: { kind: 'secret' },
  quorl_url: { kind: 'text' },
  planning_provider: { kind: 'provider' },
  planning_model: { kind: 'text' },
  planning_reasoning_effort: { kind: 'text' },
  coding_provider: { kind: 'provider' },
  coding_model: { kind: 'text' },
  coding_reasoning_effort: { kind: 'text' },
  coding_agent_engine: { kind: 'text' },
  coding_agent_model: { kind: 'text' },
  router_provider: { kind: 'provider' },
  router_model: { kind: 'text' },
  image_model: { kind: 'text' },
  openai_base_url: { kind: 'text' },
  model_mode: { kind: 'text', usual: 'default' },
  model_overrides: { kind: 'json' },
  providers_json: { kind: 'json' },
  provider_status: { kind: 'json', isFoundOut: true },
  provider_status_details: { kind: 'json', isFoundOut: true },
  auto_pin: { kind: 'flag', usual: 'true' },
  show_dots: { kind: 'flag', usual: 'false' },
  show_counters: { kind: 'flag', usual: 'false' },
  schedule_keep_awake: { kind: 'flag', usual: 'true' },
  schedule_notify_failed: { kind: 'flag', usual: 'true', isLater: true },
  schedule_notify_succeeded: { kind: 'flag', usual: 'false', isLater: true },
  show_figure_sources: { kind: 'flag', usual: 'true' },
  nav_title: { kind: 'text' },
  nav_title_color: { kind: 'text' },
  nav_logo: { kind: 'text' },
  favicon: { kind: 'text' },
  show_theme_toggle: { kind: 'flag', usual: 'true' },
  show_8bit_toggle: { kind: 'flag' },
  show_coding_mode_toggle: { kind: 'flag' },
  accent_variant: { kind: 'text', usual: 'aqua' },
  memory_enabled: { kind: 'flag', usual: 'true' },
  memory_mode: { kind: 'text', usual: 'autopilot' },
  episodic_memory: { kind: 'flag', usual: 'true' },
  browser_enabled: { kind: 'flag', usual: 'true' },
  browser_approve_steps: { kind: 'flag', usual: 'true' },
  browser_only_when_needed: { kind: 'flag', usual: 'true' },
  browser_approve_steps_off_at: { kind: 'number', isFoundOut: true },
  proactive_dashboards: { kind: 'flag' },
  act_first: { kind: 'flag', usual: 'true' },
  tavik_decisions_enabled: { kind: 'flag' },
  tavik_classify_enabled: { kind: 'flag' },
  decision_model_url: { kind: 'text' },
  decision_model_api_key: { kind: 'secret' },
  decision_model: { kind: 'text' },
  limits_enabled: { kind: 'flag', usual: 'true', isLater: true },
  max_tool_rounds: { kind: 'number', usual: '250', isLater: true },
  max_continuations: { kind: 'number', usual: '10', isLater: true },
  max_turn_tokens: { kind: 'number', usual: '25000000', isLater: true },
  publish_url: { kind: 'text' },
  greeting: { kind: 'text' },
  tone: { kind: 'text', usual: 'balanced' },
  harness: { kind: 'text', usual: 'vekko' },
  coding_mode_enabled: { kind: 'flag' },
  harness_claude_code_enabled: { kind: 'flag' },
} as const satisfies Readonly<Record<ProviderKeySetting, { readonly kind: 'secret' }>> &
  Readonly<Record<string, Setting>>

export type SettingKey = keyof typeof SETTINGS

export const settingKeys = (
  fits: (setting: Setting) => boolean = () => true,
): readonly SettingKey[] =>
  (Object.keys(SETTINGS) as readonly SettingKey[]).filter((key) => fits(SETTINGS[key]))

export function isUsuallyOn(flag: SettingKey): boolean {
  const { usual }: Setting = SETTINGS[flag]
  return usual === 'true'
}

/** As settings are sent and stored. */
export const settingText = (value: unknown): string =>
  typeof value === 'string' ? value : JSON.stringify(value)

/** Stands for a key that is stored. The key itself never reaches the page. */
export const STORED_KEY = '***'

/** A setting as the server tells it. A secret's own text never leaves by this way. */
export interface SettingRow {
  readonly key: string
  readonly value: string | null
  readonly default: string | null
  readonly is_set: boolean
  readonly is_sensitive: boolean
  /** Changing it would do nothing here, so the page doesn't offer it. */
  readonly is_idle?: boolean
}
