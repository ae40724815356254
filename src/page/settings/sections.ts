import Archive from 'lucide-solid/icons/archive';
import ArrowUp from 'lucide-solid/icons/circle-arrow-up';
import LibraryBig from 'lucide-solid/icons/library-big';
import Sparkles from 'lucide-solid/icons/sparkles';
import Text from 'lucide-solid/icons/text-quote';
import Users from 'lucide-solid/icons/users';
import Volume from 'lucide-solid/icons/volume-2';
import { type Component, createSignal } from 'solid-js';

type SettingsSectionId = 'ai_service' | 'voice' | 'knowledge' | 'agents' | 'prompts' | 'data' | 'update';

export interface SettingsSection {
  id: SettingsSectionId;
  /** The heading under which the rail lists it. */
  group: string;
  label: string;
  hint?: string;
  /** More words that the search finds it by. */
  searchTerms: string;
  wide?: boolean;
  icon: Component<{ size: number }>;
}

export const SETTINGS_SECTIONS: SettingsSection[] = [
  {
    id: 'ai_service',
    group: '服务',
    label: 'AI 服务',
    hint: '换模型来源：内置AI服务直接充值即用，自定义AI服务自己填地址和密钥。',
    searchTerms: '模型 大模型 api key 密钥 网关 充值 用量 内置 自定义',
    icon: Sparkles,
  },
  {
    id: 'voice',
    group: '服务',
    label: '语音朗读',
    hint: '讲稿和回答用哪个声音念出来，以及要不要开「上课朗读」。',
    searchTerms: 'tts 音色 声音 试听 语速 朗读 豆包 通义 复刻',
    icon: Volume,
  },
  {
    id: 'knowledge',
    group: '服务',
    label: '知识库',
    hint: '选检索用的向量模型和它的服务地址；换一家之后，已入库的文档要重算一遍。',
    searchTerms: '向量 embedding 检索 索引 知识库 硅基流动 百炼',
    icon: LibraryBig,
  },
  {
    id: 'agents',
    group: '智能体',
    label: 'Agent 管理',
    searchTerms: 'agent 人设 persona 音色 角色 名字',
    wide: true,
    icon: Users,
  },
  {
    id: 'prompts',
    group: '智能体',
    label: '提示词管理',
    hint: '看清每段提示词按什么顺序拼起来，改你要改的那一段；输出格式那几段动不了。',
    searchTerms: 'prompt 提示词 模板 拼接 系统 角色 契约 json',
    wide: true,
    icon: Text,
  },
  {
    id: 'data',
    group: '其他',
    label: '数据',
    hint: '把所有导图导成一个 json 文件带走，或从这样一个文件里导回来。',
    searchTerms: '导出 导入 备份 恢复 json 思维导图',
    icon: Archive,
  },
  {
    id: 'update',
    group: '其他',
    label: '版本与更新',
    hint: '看本机版本号、检查有没有新版本，下载在你自己的浏览器里点。',
    searchTerms: '版本 更新 升级 新版本 安装包',
    icon: ArrowUp,
  },
];

/** Outlives the page: whoever comes back finds the section that was shown last. */
export const [activeSettingsSection, setActiveSettingsSection] =
  createSignal<SettingsSectionId>('ai_service');

interface SettingsGroup {
  name: string;
  sections: SettingsSection[];
}

/** The sections that contain the text, under their headings. */
export function searchSections(sections: SettingsSection[], text: string): SettingsGroup[] {
  const query = text.trim().toLowerCase();
  const groups: SettingsGroup[] = [];
  for (const section of sections) {
    const { group, label, hint = '', searchTerms } = section;
    if (!`${group} ${label} ${hint} ${searchTerms}`.toLowerCase().includes(query)) continue;
    if (groups.at(-1)?.name !== group) groups.push({ name: group, sections: [] });
    groups.at(-1)!.sections.push(section);
  }
  return groups;
}
