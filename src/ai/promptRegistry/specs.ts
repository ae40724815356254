/** Every prompt of the program, by id. The prompt libraries add theirs when they are loaded. */
import type { PromptSpec } from '../../shared/records/prompt.ts';

const specs = new Map<string, PromptSpec>();

export function registerPromptSpecs(added: PromptSpec[]): void {
  for (const spec of added) {
    const present = specs.get(spec.id);
    if (present && present !== spec) throw new Error(`同一个 spec id 挂在两条 spec 上：${spec.id}`);
    specs.set(spec.id, spec);
  }
}

export function listPromptSpecs(): PromptSpec[] {
  return [...specs.values()].sort((a, b) => (a.id < b.id ? -1 : 1));
}

export function findPromptSpec(id: string): PromptSpec | undefined {
  return specs.get(id);
}

export function requirePromptSpec(id: string): PromptSpec {
  const spec = specs.get(id);
  if (!spec) throw new Error(`提示词注册表里没有 ${id}`);
  return spec;
}
