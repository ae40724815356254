/** Known services that make vectors, with the address and the model that a new user needs. */
interface EmbeddingPreset {
  id: string;
  label: string;
  /** Empty for whatever the user enters by hand. */
  baseUrl: string;
  model: string;
  needsKey: boolean;
}

export const EMBEDDING_PRESETS: readonly EmbeddingPreset[] = [
  {
    id: 'siliconflow',
    label: '硅基流动',
    baseUrl: 'https://api.siliconflow.cn/v1',
    model: 'BAAI/bge-m3',
    needsKey: true,
  },
  {
    id: 'dashscope',
    label: '阿里云百炼',
    baseUrl: 'https://dashscope.aliyuncs.com/compatible-mode/v1',
    model: 'text-embedding-v4',
    needsKey: true,
  },
  {
    id: 'openai',
    label: 'OpenAI',
    baseUrl: 'https://api.openai.com/v1',
    model: 'text-embedding-3-small',
    needsKey: true,
  },
  {
    id: 'zhipu',
    label: '智谱 GLM',
    baseUrl: 'https://open.bigmodel.cn/api/paas/v4',
    model: 'embedding-3',
    needsKey: true,
  },
  {
    id: 'ollama',
    label: 'Ollama（本机）',
    baseUrl: 'http://localhost:11434/v1',
    model: 'nomic-embed-text',
    needsKey: false,
  },
  { id: 'custom', label: '自定义', baseUrl: '', model: '', needsKey: true },
];

const CUSTOM = EMBEDDING_PRESETS.at(-1)!;

/** The one with exactly this address. */
export function matchPreset(baseUrl: string): EmbeddingPreset {
  return EMBEDDING_PRESETS.find((preset) => preset.baseUrl !== '' && preset.baseUrl === baseUrl) ?? CUSTOM;
}
