/**
 * Texts of workflows. They are stored and compared in Chinese, so that each is its own key, here with its English twin;
 * sorted by subject. `translateStored` shows a stored one.
 */
const english = {
  // What a run tells
  上游条件分支未激活: 'Not run: the branch that leads here was not taken',
  '上游节点未成功，无法执行': 'Cannot run: a node before it has not succeeded',
  '上游节点状态异常，无法执行': 'Cannot run: a node before it never ran',
  '在节点 {title} 停止': 'Stopped at "{title}"',
  执行完成: 'Finished',
  执行完成但有错误: 'Finished with errors',
  执行成功: 'Succeeded',
  执行成功完成: 'Finished',
  '执行错误: {error}': 'Failed: {error}',
  未知错误: 'Unknown error',
  用户手动取消: 'Cancelled',
  '类型 {type} 没有调度器': 'Nodes of the type {type} cannot run here',
  '节点 {title} 无法执行，可能是上游节点未成功': '"{title}" cannot run: a node before it has not succeeded',
  '节点 {title} 无法执行，可能是上游节点状态异常': '"{title}" cannot run: a node before it never ran',
  '节点 {title} 暂停执行': '"{title}" waits for you',
  '节点 {title} 的脚本没有返回，运行已停止': 'The script of "{title}" never returned, so the run was stopped',
  '节点 {title}: {error}': '{title}: {error}',

  // Why it cannot run
  '工作流校验失败: {msg}': 'The workflow cannot run yet: {msg}',
  '工作流必须至少有一个 Start 节点': 'The workflow has no Start node',
  '工作流只能有一个 Start 节点': 'The workflow has more than one Start node',
  工作流包含循环: 'The nodes are connected in a circle',
  '未找到节点类型 {type} 的调度器': 'Nodes of the type {type} cannot run here',
  '节点 {title} 检查失败: {error}': '{title}: {error}',
  '工作流正在执行中，请等待完成': 'The workflow is running. Please wait until it has finished',
  工作流日志不存在: 'This run no longer exists',
  '工作流日志状态不正确，无法取消': 'This run has ended already',
  工作流日志记录不存在: 'This run no longer exists',
  '工作流日志记录状态错误，当前状态为 {status}': 'This run cannot start, its status is {status}',

  // Nodes
  开始: 'Start',
  '工作流的起始节点，用于初始化流程': 'Where the workflow begins, with what it is given',
  变量设置: 'Set Variables',
  '修改变量对象的属性值，使用 x.x 格式的路径': 'Gives values a name that later nodes can use, such as user.name',
  变量路径未配置: 'No variable is set',
  条件判断: 'Condition',
  'if else 条件判断': 'Goes one of two ways',
  类型未配置: 'The condition is not set up yet',
  简单条件配置不完整: 'The condition needs two values and how to compare them',
  '不支持的操作符: {operator}': 'Unknown comparison: {operator}',
  '未知类型: {type}': 'Unknown kind of condition: {type}',
  代码未配置: 'There is no code yet',
  '代码语法错误: {error}': 'The code cannot be read: {error}',
  调用自定义函数: 'Runs a tool or a model',

  // Fields that a workflow begins with
  暂无字段: 'Nothing is asked for yet',
  添加字段: 'Add Field',
  编辑字段: 'Edit Field',
  字段添加成功: 'Field added',
  字段更新成功: 'Field saved',
  字段类型: 'Type',
  字段名称: 'Name',
  请输入字段名称: 'Such as Video or Topic',
  不能为空: 'Give it a name',
  '只能包含中文、字母、数字和下划线': 'Use letters, digits and underscores only, and no digit first',
  默认值: 'Default Value',
  请输入默认值: 'Used until another value is given',
  占位符: 'Hint',
  请输入占位符文本: 'Shown while the field is empty',
  文件扩展名: 'File Types',
  请选择或输入扩展名: 'Any file, or such as mp4',
  选项列表: 'Options',
  请输入选项: 'Option',
  添加选项: 'Add Option',
  请选择: 'Please select',
  文本: 'Text',
  多行文本: 'Long Text',
  文件: 'File',
  多文件: 'Files',
  下拉选项: 'Choice',

  // Editing
  节点不存在: 'This node no longer exists',
  节点名称不能重复: 'Another node has this name already',
}

type Texts = { [Text in keyof typeof english]: readonly [english: string, chinese: string] }

export const workflowTexts = Object.fromEntries(
  Object.entries(english).map(([chinese, english]) => [chinese, [english, chinese]]),
) as unknown as Texts
