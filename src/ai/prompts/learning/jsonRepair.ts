import jsonRepairText from './json_repair.md?raw';
import { learningSpec } from './learningSpec.ts';

/** Mends the structure of a broken reply. It is asked without a schema, since its reply is read as text. */
export const jsonRepair = learningSpec('json_repair', jsonRepairText, {
  title: '上课 · 坏 JSON 修复',
  callSites: ['lesson/turn（坏掉的回复）', 'maps/chat（坏掉的回复）'],
  schema: {},
});
