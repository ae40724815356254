/** Starts the stand-ins for outside services, for trying the program out without a network or an account. */
import { startGateway } from './gateway.ts';
import { startModelProvider } from './modelProvider.ts';
import { SERVICES } from './modelServices.ts';
import { REFUSALS } from './refusals.ts';
import { startSpeechServices } from './speech.ts';

const MODEL_PORT = 8399;
const GATEWAY_PORT = 8398;
const SPEECH_PORT = 8397;

const model = await startModelProvider(MODEL_PORT).catch(leaveRunning);
const gateway = await startGateway(GATEWAY_PORT).catch(leaveRunning);
const speech = await startSpeechServices(SPEECH_PORT).catch(leaveRunning);
console.log(`假的模型服务已启动：${model.url}

在「设置 → AI 服务」里选择「自定义AI服务」，再添加一个 Provider：
  类型      Custom
  服务地址  ${model.url}/v1
  API Key   任意，例如 test
  模型      ok        （想看看出错时的样子，也可以填 slow-5000、prose、cut、long、torn、empty 或 refuse-503）

模型填真实服务的名字，它就像那个服务一样挑剔：
  ${Object.keys(SERVICES).join('  ')}
（claude 开头的，类型选 Anthropic。）
真实服务拒绝时的样子：
  ${Object.keys(REFUSALS).join('  ')}

知识库的向量服务也在这里：在「设置 → 知识库」里选任意一家，把服务地址换成上面这个，API Key 任意。
模型名留着，它就守那一家的限制：一次几条、一条多长、一分钟多少。
可以上传来学习的文档：fakes/光合作用讲义.txt

假的内置AI服务已启动：${gateway.url}
假的阿里云和豆包语音服务已启动：${speech.url}

启动 Quorvantile 时告诉它这些地址，就会自动登录内置AI服务，讲课也有声音：
  QUORVANTILE_BUILTIN_SERVICE_URL=${gateway.url} \\
  QUORVANTILE_DASHSCOPE_URL=${speech.url} \\
  QUORVANTILE_VOLCANO_SPEECH_URL=${speech.url} npm start

用自定义AI服务时，在「设置 → 语音朗读」里选阿里云或豆包，密钥任意填，例如 test。语音输入也用这些密钥。

想看看服务变慢或出错时的样子，就吩咐它接下来怎么答：
  curl -d '{"status":503,"delay":2000,"times":3}' ${speech.url}/control

按 Ctrl+C 结束。`);

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => {
    model.close();
    gateway.close();
    speech.close();
  });
}

function leaveRunning(error: NodeJS.ErrnoException & { port?: number }): never {
  if (error.code !== 'EADDRINUSE') throw error;
  console.log(`假服务看来已经在运行：端口 ${error.port} 有程序在用。要重新启动，先在那个终端里按 Ctrl+C。`);
  process.exit(0);
}
