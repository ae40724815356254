/** Starts the stand-ins for outside services, for trying the program out without a network or an account. */
import { startGateway } from './gateway.ts';
import { startModelProvider } from './modelProvider.ts';

const MODEL_PORT = 8399;
const GATEWAY_PORT = 8398;

const model = await startModelProvider(MODEL_PORT);
const gateway = await startGateway(GATEWAY_PORT);
console.log(`假的模型服务已启动：${model.url}

在「设置 → AI 服务」里选择「自定义AI服务」，再添加一个 Provider：
  类型      custom
  服务地址  ${model.url}/v1
  API Key   任意，例如 test
  模型      ok        （想看看出错时的样子，也可以填 slow-5000、prose、cut、empty 或 refuse-503）

假的内置AI服务已启动：${gateway.url}

启动 Quorvantile 时告诉它这个地址，就会自动登录：
  QUORVANTILE_BUILTIN_SERVICE_URL=${gateway.url} npm start

按 Ctrl+C 结束。`);

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => {
    model.close();
    gateway.close();
  });
}
