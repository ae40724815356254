/** The voices that each speech provider has, as a user chooses among them. */
import type { BuiltinVoice } from '../../shared/records/builtin.ts';
import type { CustomVoice, TtsProviderId } from '../../shared/records/speech.ts';

interface VoiceOption {
  value: string;
  label: string;
}

export interface VoiceGroup {
  name: string;
  options: VoiceOption[];
}

/** The voices that only this user, or only the service, knows. */
interface OwnVoices {
  cloned?: readonly CustomVoice[];
  builtin?: readonly BuiltinVoice[];
}

const DASHSCOPE_VOICES = group('中文', {
  Elias: '墨讲师（把知识讲成故事，讲课推荐用他）',
  Neil: '阿闻（字正腔圆的新闻主播）',
  Cherry: '芊悦（阳光亲切的小姐姐）',
  Serena: '苏瑶（温柔的小姐姐）',
  Ethan: '晨煦（温暖有朝气的青年）',
  Maia: '四月（知性又温柔）',
  Kai: '凯（听着很放松）',
  Vincent: '田叔（沙哑的老烟嗓）',
  Moon: '月白（率性帅气的青年）',
});

const VOLCANO_VOICES = [
  group('中文', {
    BV001_streaming: '通用女声',
    BV002_streaming: '通用男声',
    BV007_streaming: '亲切女声',
    BV005_streaming: '活泼女声',
    BV034_streaming: '知性姐姐',
    BV115_streaming: '古风少御',
    BV113_streaming: '甜宠少御',
    BV700_streaming: '灿灿',
    BV051_streaming: '奶气萌娃',
    BV033_streaming: '温柔小哥',
    BV102_streaming: '儒雅青年',
    BV056_streaming: '阳光男声',
    BV701_streaming: '擎苍',
    BV119_streaming: '通用赘婿',
    BV021_streaming: '东北老铁',
    BV213_streaming: '广西表哥',
    BV019_streaming: '重庆小伙',
  }),
  group('英文', { BV503_streaming: '活力女声 Ariana', BV504_streaming: '活力男声 Jackson' }),
  group('日语', { BV522_streaming: '气质女生', BV524_streaming: '日语男声' }),
];

const CLONED_VOICE_GROUP = '我的复刻音色';

export const TTS_PROVIDER_LABELS: Record<TtsProviderId, string> = {
  dashscope: '阿里云 Qwen-TTS',
  volcano: '豆包语音',
  builtin: 'Quorvantile 内置AI服务',
};

export function buildVoiceGroups(provider: TtsProviderId, own: OwnVoices): VoiceGroup[] {
  if (provider === 'dashscope') return [DASHSCOPE_VOICES];
  if (provider === 'builtin') return builtinVoiceGroups(own.builtin ?? []);
  const cloned = (own.cloned ?? []).map(({ speaker_id, name }) => ({
    value: speaker_id,
    label: name.trim() || speaker_id,
  }));
  return cloned.length > 0
    ? [...VOLCANO_VOICES, { name: CLONED_VOICE_GROUP, options: cloned }]
    : VOLCANO_VOICES;
}

export function hasVoice(provider: TtsProviderId, voice: string, own: OwnVoices): boolean {
  return buildVoiceGroups(provider, own).some(({ options }) => options.some(({ value }) => value === voice));
}

/** The name without its description; a voice that nobody lists is called by its id. */
export function voiceShortLabel(provider: TtsProviderId, voice: string, own: OwnVoices): string {
  const options = buildVoiceGroups(provider, own).flatMap((each) => each.options);
  return (options.find(({ value }) => value === voice)?.label ?? voice).split('（')[0]!;
}

function builtinVoiceGroups(voices: readonly BuiltinVoice[]): VoiceGroup[] {
  const groups = new Map<string, VoiceOption[]>();
  for (const { voice, display_name, language } of voices) {
    const name = language.trim() || '内置AI服务';
    groups.set(name, [...(groups.get(name) ?? []), { value: voice, label: display_name.trim() || voice }]);
  }
  return [...groups].map(([name, options]) => ({ name, options }));
}

function group(name: string, labels: Record<string, string>): VoiceGroup {
  return { name, options: Object.entries(labels).map(([value, label]) => ({ value, label })) };
}
