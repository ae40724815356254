import Download from 'lucide-solid/icons/download';
import Upload from 'lucide-solid/icons/upload';
import { Show } from 'solid-js';
import { exportBackup, importBackup, isBackupRunning } from './backup.ts';

export function DataSection() {
  return (
    <section class="settings-card sheet">
      <h2>导图数据</h2>
      <p>导出得到一个 json 文件，里面有每张导图的节点和连线；换电脑时用它导回去。</p>
      <p>
        知识库、课程、闪卡和学习记录不在这个文件里：要一起带走，就先退出程序，再复制整个数据文件夹，它的位置写在
        README 里。
      </p>
      <div class="settings-buttons">
        <button type="button" class="btn" disabled={isBackupRunning()} onClick={exportBackup}>
          <Download size={16} />
          导出所有数据
        </button>
        <button type="button" class="btn" disabled={isBackupRunning()} onClick={importBackup}>
          <Upload size={16} />
          导入数据
        </button>
        <Show when={isBackupRunning()}>
          <span class="spinner" />
        </Show>
      </div>
    </section>
  );
}
