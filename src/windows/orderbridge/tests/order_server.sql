create table projects (key text, name text, prefix text, type int);
create table issues (project text, key text, name text);
create table file_types (project text, key text, name text);
create table files (project text, issue text, type text, historical int, since date, name text, size text, path text,
                    rotation text, zoom int);
create table orders (id int, member int, project text, file text);

insert into projects values ('7', 'Tower', 'P-100', 2), ('8', 'Annex', 'P-10', 2), ('O''Hara', 'Pier', 'p-1', 2),
                            ('9', 'Depot', null, 2), ('1', 'Library', 'L-1', 1);
insert into issues values ('7', 'i1', 'Tender'), ('7', 'i''2', 'Site'), ('O''Hara', 'i1', 'First');
insert into file_types values ('7', 'A', 'Architecture'), ('7', 'S''t', 'Structure'), ('7', 'E', 'Electric'),
                              ('O''Hara', 'A', 'Architecture');
insert into orders values (55, 43, '', 'k1'), (55, 43, 'O''Hara', 'k''2');

create function usp_dv_project_info_q(strcase text, project_type int default 0, project_key text default '')
returns table ("Project_Key" text, "Project_Name" text, "ProjectPrfx" text, "Issue_Name" text, "Issue_Key" text,
               "File_Type" text, "File_Type_Key" text) language sql as $$
  select key, name, prefix, null, null, null, null from projects where $1 = '1' and type = $2
  union all select null, null, null, name, key, null, null from issues where $1 = '2' and project = $3
  union all select null, null, null, null, null, name, key from file_types where $1 = '3' and project = $3
$$;

-- The keys of the types come as the list of a condition.
create function usp_dv_get_file_infotypissue(project_key text, flag int, seldate text, issue_key text, file_type_key text)
returns table ("Sheet_Name" text, "Sheet_size" text, "File_Path" text, "File_Date" date, "Rotation_Angle" text,
               "Rev_Date" text, "JobZoom" int, "ShiftX" text, "ShiftY" text, "Project_Name" text, "Project_Key" text)
language plpgsql as $$
begin
  return query execute
    'select f.name, f.size, f.path, f.since, f.rotation, f.since::text, f.zoom, null::text, null::text, p.name, p.key
     from files f join projects p on p.key = f.project
     where f.project = $1 and f.historical = $2 and f.since <= to_date($3, ''MM/DD/YYYY'') and ($4 = '''' or f.issue = $4)' ||
    case when $5 = '' then '' else ' and f.type in (' || $5 || ')' end || ' order by f.name'
  using $1, $2, $3, $4;
end $$;

create function usp_rvo_orderinfo_q(strcase text, ov_member_id int, order_id int) returns table (id int)
language sql as 'select distinct orders.id from orders where member = $2 and orders.id = $3';
create function usp_rvo_delivaddress_q(strcase text, order_id int) returns table (city text) language sql as $$select 'Ulm'$$;
create function usp_rvo_deliveryinfo_q(strcase text, order_id int) returns table (way text) language sql as $$select 'van'$$;
create function usp_rvo_orderdetailsservices_vw_q(strcase text, order_id int) returns table (service text)
language sql as $$select 'fold'$$;
create function usp_rvo_orderrvdetails_files_q(strcase text, order_id int)
returns table ("Project_key" text, "File_Info_Key" text) language sql as 'select project, file from orders where id = $2 order by file desc';
create function usp_file_info_q(strcase text, strcondition text) returns table ("Condition" text)
language sql as 'select $2';
