import type {
  AiServiceMode,
  BuiltinBalance,
  BuiltinCapability,
  BuiltinModel,
  BuiltinOrder,
  BuiltinOrderRequest,
  BuiltinPlan,
  BuiltinStatus,
  BuiltinVoice,
  UpdateStatus,
  UsageRecordPage,
  UsageRecordQuery,
  UsageSummary,
  UsageSummaryQuery,
} from '../records/builtin.ts';

export interface BuiltinChannels {
  /** In the built-in mode it also connects the service when something is missing. */
  'builtin:status': () => BuiltinStatus;
  'builtin:setMode': (mode: AiServiceMode) => BuiltinStatus;
  'builtin:balance': () => BuiltinBalance;
  'builtin:plans': () => { items: BuiltinPlan[] };
  'builtin:models': (capability?: BuiltinCapability) => { items: BuiltinModel[] };
  'builtin:voices': () => BuiltinVoice[];
  'builtin:usageRecords': (query?: UsageRecordQuery) => UsageRecordPage;
  'builtin:usageSummary': (query?: UsageSummaryQuery) => UsageSummary;
  'builtin:createOrder': (request: BuiltinOrderRequest) => BuiltinOrder;
  'builtin:orderStatus': (orderId: string) => BuiltinOrder;
  'update:status': () => UpdateStatus;
  /** Without `force` a result of the last minutes will do. */
  'update:check': (force?: boolean) => UpdateStatus;
  /** False when no download is known. */
  'update:openDownload': () => boolean;
}
