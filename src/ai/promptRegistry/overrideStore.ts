import { promptOverrideStore } from '../../db/promptOverrides.ts';
import { setPromptOverrideStore } from './overrides.ts';

/** Hands the database's edits to the registry. Called once at start-up, before the web server listens. */
export function attachPromptOverrideStore(): void {
  setPromptOverrideStore(promptOverrideStore);
}
